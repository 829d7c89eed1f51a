/* The sanitizers know a library only as long as it is loaded. The software renderer would be unloaded before the program
   ends, and what it leaves behind could not be told from our own. */
int dlclose(void* library)
{
    (void)library;
    return 0;
}
