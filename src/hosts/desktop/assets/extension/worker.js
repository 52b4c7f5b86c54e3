// The program drives the extension through this worker, which by itself only has to be there.
export {};
