// The ways of getting one image for a polled stream. Their failures are shown to the user as the stream's last word.
import { readFile, stat } from 'node:fs/promises';
import { extname } from 'node:path';
import type { ToolContext } from '../../../agent/tools/context.ts';
import type { ToolResult } from '../../../agent/tools/result.ts';
import { bareMimeType } from '../../../platform/llm/http.ts';
import { guardedFetch } from '../../../platform/net/guarded-fetch.ts';
import { discardBody, readBodyUpTo } from '../../../platform/net/response-body.ts';
import { sniffFileMeta } from '../../workspace/file-meta.ts';
import { type Command, runOnce } from './launch.ts';
import { MAX_FRAME_BYTES } from './poll-source.ts';
import type { Frame } from './source.ts';

const MIME_BY_EXT = new Map([
  ['.png', 'image/png'],
  ['.webp', 'image/webp'],
  ['.gif', 'image/gif'],
  ['.bmp', 'image/bmp'],
  ['.svg', 'image/svg+xml'],
]);

function sniffMime(bytes: Buffer): string {
  const meta = sniffFileMeta(bytes.subarray(0, 4096));
  return meta?.kind === 'image' ? meta.mime : 'image/jpeg';
}

/** The path is checked at every frame, since the file may have been replaced by a link meanwhile. */
export async function fileFrame(path: string, { security }: ToolContext, signal: AbortSignal): Promise<Frame> {
  const check = security.checkPath(path, { mustExist: true });
  if (!check.ok) throw new Error(check.reason);
  const { size } = await stat(check.abs);
  if (size === 0) throw new Error('empty file');
  if (size > MAX_FRAME_BYTES) throw new Error('frame too large');
  return {
    data: await readFile(check.abs, { signal }),
    mime: MIME_BY_EXT.get(extname(path).toLowerCase()) ?? 'image/jpeg',
  };
}

export async function urlFrame(url: string, ctx: ToolContext, signal: AbortSignal): Promise<Frame> {
  const response = await guardedFetch(url, { signal }, ctx);
  if (!response.ok) {
    await discardBody(response);
    throw new Error(`HTTP ${response.status}`);
  }
  const data = await readBodyUpTo(response, MAX_FRAME_BYTES);
  if (!data) throw new Error('frame too large');
  return { data, mime: bareMimeType(response.headers.get('content-type')) || sniffMime(data) };
}

export async function commandFrame(command: Command, signal: AbortSignal): Promise<Frame> {
  const { code, output, errorText } = await runOnce(command, signal, MAX_FRAME_BYTES);
  if (code !== 0) throw new Error(errorText(300) || `command exit ${code}`);
  if (output.length === 0) throw new Error('command produced no output');
  return { data: output, mime: sniffMime(output) };
}

/** The first picture of an MCP tool's result; undefined stands for a manager that is gone. */
export function mcpFrame(result: ToolResult | undefined): Frame {
  if (!result) throw new Error('MCP not available');
  if (result.isError) throw new Error(result.content.slice(0, 200) || 'MCP tool error');
  const image = result.media?.find(({ data }) => data);
  if (!image) throw new Error('MCP tool returned no image');
  return { data: Buffer.from(image.data, 'base64'), mime: image.mimeType || 'image/png' };
}
