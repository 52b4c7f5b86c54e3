// The forms that the `input` of a stream takes.

/** By name, because "cache:///x" and "concat:///x" look like addresses too, and open a local file. */
const NETWORK_ADDRESS = /^(?:https?|rtsps?|rtmp[a-z]*|s?rtp|srt|rist|udp|tcp|tls|mms[ht]|s?ftp):\/\//i;

/** "screen" or "screen:N", counted from 0. */
export function parseScreenTarget(input: string): { index: number } | null {
  const match = /^screen(?::(\d+))?$/i.exec(input);
  return match && { index: Number(match[1] ?? 0) };
}

/** "mcp__server__tool" or "server/tool". */
export function parseMcpTarget(input: string): { server: string; tool: string } | null {
  const [, server, tool] = /^mcp__(.+?)__(.+)$/.exec(input) ?? /^([^/]+)\/(.+)$/.exec(input) ?? [];
  return server && tool ? { server, tool } : null;
}

/** Words apart at white space outside quotes. There are no escapes, and no shell ever sees them. */
export function splitArgv(text: string): string[] {
  const words = text.match(/(?:[^\s"']|"[^"]*"?|'[^']*'?)+/g) ?? [];
  return words.map((word) => word.replace(/"([^"]*)"?|'([^']*)'?/g, '$1$2'));
}

/** Keeps further filters out of ffmpeg's filter text. */
export function sanitizeScale(scale = ''): string {
  return /^[\d:-]+$/.test(scale.trim()) ? scale.trim() : '1280:-2';
}

/**
 * Every text in an ffmpeg input that may name a local file: the input itself, and what follows its protocol
 * prefixes ("file:", "cache:", "concat:a|b") or a filter's option ("movie=").
 */
export function localPathsIn(input: string): string[] {
  if (NETWORK_ADDRESS.test(input) && !input.includes('|')) return [];
  const unwrapped = input.split('|').map((part) => part.replace(/^(?:[a-z]{2,}(?:,[^:]*)?:)+/i, ''));
  return [...new Set([input, ...unwrapped, ...input.split(/[|:=,;'"[\]]/)])].filter(Boolean);
}
