import { isRecord, jsonLine, type JsonObject, parseJson } from '../../common/json.ts';
import { splitLines } from '../../platform/foundation/line-splitter.ts';

// One JSON object a line: `t` is its type, `ch` a channel, and `d` holds bytes as base64.

type Data = { t: 'data'; ch: string; enc: 'b64'; d: string };

/** Its other fields are the app's and its service's own affair. */
export type Control = JsonObject & { t: 'ctrl'; ch: string };

export type Reply = { t: 'reply'; id: unknown; ok: boolean; error?: string; data?: unknown };

/** What the host writes to a service's input. */
export type HostLine = { t: 'open'; ch: string; args: object } | Data | Control | { t: 'close'; ch: string } | Reply;

/** What a service writes to its output. */
export type ServiceLine =
  | { t: 'ready' }
  | { t: 'opened'; ch: string }
  | Data
  | Control
  | { t: 'exit'; ch: string; code: number }
  | { t: 'error'; ch?: string; error: string }
  | (JsonObject & { t: 'ostrel'; id: number; op: string });

export function encodeLine(line: HostLine | ServiceLine): string {
  return jsonLine(line);
}

/** Gives a listener for a stream's bytes. What is no JSON object, such as a script's own logging, is skipped. */
export function decodeLines(onLine: (line: JsonObject) => void): (chunk: Buffer) => void {
  return splitLines((text) => {
    const line = parseJson(text);
    if (isRecord(line)) onLine(line);
  });
}
