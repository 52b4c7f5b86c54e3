// Loaded into the server ahead of its own code. On SIGUSR2 it collects the garbage and prints what is left.
import { readdirSync } from 'node:fs';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';

export interface Reading {
  heapMb: number;
  externalMb: number;
  residentMb: number;
  descriptors: number;
  threads: number;
  /** Timers, sockets, watchers and children that keep the event loop alive. */
  handles: number;
}

// The server's children run without it.
delete process.env.NODE_OPTIONS;
setFlagsFromString('--expose-gc');
const collect = runInNewContext('gc') as () => void;
const megabytes = (bytes: number) => Math.round(bytes / 1e5) / 10;
let readings = 0;

process.on('SIGUSR2', () => {
  collect();
  collect();
  const { heapUsed, external, rss } = process.memoryUsage();
  const reading: Reading = {
    heapMb: megabytes(heapUsed),
    externalMb: megabytes(external),
    residentMb: megabytes(rss),
    descriptors: readdirSync('/proc/self/fd').length,
    threads: readdirSync('/proc/self/task').length,
    handles: process.getActiveResourcesInfo().length,
  };
  console.log(`reading ${++readings} ${JSON.stringify(reading)}`);
});
