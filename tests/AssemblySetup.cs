// The engine is one world for the whole process, and the thread that steps it is the main thread.
[assembly: CollectionBehavior(DisableTestParallelization = true)]
