// Loaded before the script itself, which already reads files: their threads are counted once. Node's usual four are
// soon all held by a disk that doesn't answer.
process.env.UV_THREADPOOL_SIZE ??= '16';
