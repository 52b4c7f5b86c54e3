import type { IncomingMessage } from 'node:http';
import { type WebSocket, WebSocketServer } from 'ws';
import type { JsonObject } from '../../src/common/json.ts';
import { serve } from './loopback.ts';

/** One streaming session, as the recogniser saw it. */
export interface Hearing {
  request: IncomingMessage;
  start: JsonObject;
  audio: Buffer[];
  closed: boolean;
  say(event: JsonObject): void;
}

interface RecogniserSetup {
  /** The final text, which is sent when the input stops. Its first word is the partial one. */
  text?: string;
  /** Awaited before a connection is accepted. */
  admit?(): Promise<unknown>;
}

/** A speech recogniser on loopback, and the configuration that makes the server use it. */
export async function loopbackRecogniser({ text = 'hello world', admit }: RecogniserSetup = {}) {
  const hearings: Hearing[] = [];
  const sockets = new WebSocketServer({ noServer: true });
  const { url, server } = await serve((_, res) => res.writeHead(404).end());

  function hear(socket: WebSocket, request: IncomingMessage): void {
    const say = (event: JsonObject) => socket.send(JSON.stringify(event));
    const hearing: Hearing = { request, start: {}, audio: [], closed: false, say };
    hearings.push(hearing);
    socket.on('close', () => (hearing.closed = true));
    socket.on('message', (data: Buffer) => {
      const message = JSON.parse(data.toString()) as { type: string; data: string };
      if (message.type === 'start') {
        hearing.start = message;
        say({ type: 'ready' });
      } else if (message.type === 'audio') {
        if (hearing.audio.push(Buffer.from(message.data, 'base64')) === 1)
          say({ type: 'partial', text: text.split(' ')[0] });
      } else {
        if (hearing.audio.length > 0) say({ type: 'final', text });
        say({ type: 'done' });
      }
    });
  }

  server.on('upgrade', (request, socket, head) => {
    void Promise.resolve(admit?.()).then(() => sockets.handleUpgrade(request, socket, head, hear));
  });

  const provider = { type: 'openai' as const, baseURL: `${url}/v1/`, apiKey: 'sk-speech-key' };
  const config = {
    asr: { kessam: false, provider: 'speech', model: 'ears' },
    llm: { providers: { speech: provider } },
  };
  return { hearings, server, config };
}

/** A mono 16-bit WAV file of a steady tone. */
export function toneWav(seconds: number, rate = 8000): Buffer {
  const samples = Int16Array.from(
    { length: seconds * rate },
    (_, n) => 12_000 * Math.sin((2 * Math.PI * 440 * n) / rate),
  );
  const format = Uint32Array.of(16, 0x1_0001, rate, rate * 2, 0x10_0002);
  const size = (bytes: number) => Uint32Array.of(bytes);
  const parts = ['RIFF', size(36 + samples.byteLength), 'WAVEfmt ', format, 'data', size(samples.byteLength), samples];
  return Buffer.concat(parts.map((part) => (typeof part === 'string' ? Buffer.from(part) : Buffer.from(part.buffer))));
}
