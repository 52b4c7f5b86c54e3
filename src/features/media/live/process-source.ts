import { Socket } from 'node:net';
import { type Command, launch } from './launch.ts';
import { createMjpegSplitter } from './mjpeg.ts';
import type { Sink, Source } from './source.ts';

/** A program that writes JPEG images to its standard output, one after the other. */
export function openProcessSource(command: Command, maxBuffer: number, sink: Sink): Source {
  const { child, errorText, kill } = launch(command);
  const split = createMjpegSplitter(maxBuffer);
  const lastErrorLine = () => errorText(800).split('\n').at(-1)?.trim() ?? '';

  child.stdout.on('data', (chunk: Buffer) => {
    sink.alive();
    for (const data of split(chunk)) sink.frame({ data, mime: 'image/jpeg' });
  });
  child.on('error', (error) => sink.end('error', error.message));
  child.on('close', (code, signal) => {
    if (code === 0) sink.end('ended');
    else sink.end('exit', lastErrorLine() || `code ${signal ?? code ?? '?'}`);
  });

  // A stream is never a reason for the host to keep running.
  child.unref();
  for (const pipe of [child.stdout, child.stderr]) if (pipe instanceof Socket) pipe.unref();
  return { pid: child.pid ?? null, terminate: kill, diagnosis: lastErrorLine };
}
