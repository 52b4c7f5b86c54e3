// The transcript of a recording card, while speech recognition delivers it and as Markdown.
import { oneLine } from '../shorten.ts';
import { twoDigits } from '../time.ts';
import { finite, numberOf } from './model/fields.ts';

const TRANSCRIPT_LINE = /^- \[(\d+):(\d{1,2})\] ?(?:\*\*(.+?)\*\*：)?(.*)$/;

export interface TranscriptLine {
  /** Seconds. */
  t: number;
  speaker: string;
  text: string;
}

type Spoken = Omit<TranscriptLine, 't'>;

export interface AsrTranscript {
  /** Finished lines, timed from the start of the recording. */
  lines: TranscriptLine[];
  /** The definite lines of the recogniser's current session, timed from `offset`. */
  session: TranscriptLine[];
  /** What the recogniser may still change. */
  live: Spoken[];
  offset: number;
}

export interface AsrSegment extends Partial<Spoken> {
  start?: number;
  definite?: boolean;
}

export const emptyAsr = (): AsrTranscript => ({ lines: [], session: [], live: [], offset: 0 });

const seconds = (value: unknown) => Math.max(0, numberOf(value));

/** Nothing for a blank text. */
function spoken({ speaker = '', text = '' }: Partial<Spoken>): Spoken[] {
  return text.trim() ? [{ speaker: speaker.trim(), text: text.trim() }] : [];
}

const asrLine = (said: Partial<Spoken>, t: unknown): TranscriptLine[] =>
  spoken(said).map((line) => ({ t: seconds(t), ...line }));

/** For a recogniser that delivers plain text: what is pending now. */
export function setAsrLive(transcript: AsrTranscript, text: string): AsrTranscript {
  return { ...transcript, live: spoken({ text }) };
}

/** For a recogniser that delivers plain text: a finished line, at a time of the recording. */
export function applyAsrFinal(transcript: AsrTranscript, text: string, at: number): AsrTranscript {
  return { ...transcript, lines: [...transcriptLines(transcript), ...asrLine({ text }, at)], session: [], live: [] };
}

/** For a recogniser that delivers segments: its whole current list. */
export function applyAsrSnapshot(
  transcript: AsrTranscript,
  segments: readonly AsrSegment[],
  offset?: number,
): AsrTranscript {
  return {
    lines: transcript.lines,
    session: segments.flatMap((segment) => (segment.definite === false ? [] : asrLine(segment, segment.start))),
    live: segments.flatMap((segment) => (segment.definite === false ? spoken(segment) : [])),
    offset: seconds(finite(offset) ?? transcript.offset),
  };
}

/** Folds a session that has ended, pending text included, into the finished lines. */
export function archiveAsrSession(transcript: AsrTranscript, offset?: number): AsrTranscript {
  const ended = { ...transcript, offset: seconds(finite(offset) ?? transcript.offset) };
  const at = transcriptLines(ended).at(-1)?.t ?? ended.offset;
  return { ...ended, lines: transcriptLines(ended, { at }), session: [], live: [] };
}

/** The lines to show; with `at`, the pending text too, at that time. */
export function transcriptLines(
  { lines, session, live, offset }: AsrTranscript,
  { at }: { at?: number } = {},
): TranscriptLine[] {
  const pending = at === undefined ? [] : live.flatMap((said) => asrLine(said, at));
  return [...lines, ...session.map((line) => ({ ...line, t: line.t + offset })), ...pending];
}

/** Total minutes and seconds, as "75:00". */
export function asrStamp(t: number): string {
  return [seconds(t) / 60, seconds(t) % 60].map((part) => twoDigits(Math.floor(part))).join(':');
}

export function transcriptMarkdown(lines: readonly TranscriptLine[], nameOf = (speaker: string) => speaker): string {
  return lines
    .flatMap((line) => asrLine(line, line.t))
    .map(
      ({ t, speaker, text }) =>
        `- [${asrStamp(t)}] ${speaker && `**${nameOf(speaker) || speaker}**：`}${oneLine(text)}`,
    )
    .join('\n');
}

/** Reads the lines of `transcriptMarkdown` out of a document, and skips everything else. */
export function parseTranscript(markdown: string): TranscriptLine[] {
  return markdown.split('\n').flatMap((line) => {
    const [, minutes, rest, speaker, text] = TRANSCRIPT_LINE.exec(line.trim()) ?? [];
    return asrLine({ speaker, text }, Number(minutes) * 60 + Number(rest));
  });
}

export function transcriptPlain(lines: readonly TranscriptLine[]): string {
  return lines.map(({ speaker, text }) => (speaker ? `${speaker}: ${text}` : text)).join('\n');
}

/** The one-line caption of a running transcript: the pending text, or else the last finished sentence. */
export function lyricLine(finished: string, pending = ''): { line: string; pending: boolean } {
  if (pending.trim()) return { line: oneLine(pending), pending: true };
  const last = finished.split(/[。！？!?\r\n]+/).findLast((piece) => piece.trim());
  return { line: (last ?? finished).trim(), pending: false };
}
