/* Keeps all libraries loaded until the program ends. The sanitizers can't name the functions of a library that has been
   unloaded, so memory leaks of the software renderer could not be told from our own. */
int dlclose(void* library)
{
    (void)library;
    return 0;
}
