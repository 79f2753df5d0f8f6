// The engine has global state and a main thread, so tests of one process can't run in parallel.
[assembly: CollectionBehavior(DisableTestParallelization = true)]
