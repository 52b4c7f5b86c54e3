/*
 * Turns what the server knows of an entry into a Markdown heading and table. The row from the list
 * fills in for a missing name or path and tells the kind of a plain file. Names and paths pass
 * through one of two escapes, for running text or for inline code, before they are joined into the
 * lines.
 */
import type { FileInfo } from '../../../src/common/file-api.ts';
import { fmtSize } from '../../../web/widgets/preview/preview-kinds.ts';
import { entryKind, type Row } from '../list/kinds.ts';
import type { Text } from '../texts/texts.ts';

/**
 * A time of 0 counts as unknown and gives an empty string, for which the table shows a dash.
 */
export const fmtTime = (ms: number, locale: string) =>
  ms
    ? new Date(ms).toLocaleString(locale, {
        year: 'numeric',
        month: 'numeric',
        day: 'numeric',
        hour: '2-digit',
        minute: '2-digit',
      })
    : '';

/** The facts of an entry as a Markdown table. */
export function infoMarkdown(info: FileInfo, row: Row, t: Text, locale: string): string {
  const { kind, dir, size, totalSize = 0, folders = 0, files = 0 } = info;
  const known = kind === 'folder' ? t('kindFolder') : kind.toUpperCase();
  const facts: [string, string | number | false][] = [
    [t('infoKind'), escapeMarkdown(kind === 'file' ? entryKind(row, t) : known)],
    [t('infoPath'), inlineCode(info.path || row.path)],
    [t('infoAbs'), Boolean(info.abs) && inlineCode(info.abs)],
    ...(dir
      ? ([
          [t('infoTotalSize'), fmtSize(totalSize) || '0 B'],
          [t('infoFolders'), folders],
          [t('infoFiles'), files],
        ] as [string, string | number][])
      : [[t('infoSize'), fmtSize(size) || '0 B'] as [string, string]]),
    [t('infoMtime'), fmtTime(info.mtime, locale) || '—'],
  ];
  // Only `false` drops a line, as for a missing absolute path. A count of 0 is a fact and stays.
  const rows = facts.filter(([, value]) => value !== false).map(([label, value]) => `| **${label}** | ${value} |`);
  const note = info.truncated ? ['', `> ${t('infoTruncated')}`] : [];
  return [`### ${escapeMarkdown(info.name || row.name)}`, '', '| | |', '| :-- | :-- |', ...rows, ...note].join('\n');
}

/** Names come from anywhere, and are to be read as they stand. */
function escapeMarkdown(text: string): string {
  // After a backslash, brackets would begin a formula.
  const escape = (sign: string) => ('()[]'.includes(sign) ? `&#${sign.charCodeAt(0)};` : `\\${sign}`);
  // White space goes first, since a line break in a name would end the heading or the table row.
  // The ranges cover all ASCII punctuation: `a_b` becomes `a\_b`.
  return text.replace(/\s/g, ' ').replace(/[!-/:-@[-`{-~]/g, escape);
}

/** Inline code in a table, where a bar would begin the next cell. */
function inlineCode(text: string): string {
  // The fence is one backtick longer than the longest run inside: a text with `y` in single
  // backticks gets two. A backtick at either end needs a space, or it would join the fence.
  const runs = text.match(/`+/g) ?? [];
  const fence = '`'.repeat(Math.max(0, ...runs.map(({ length }) => length)) + 1);
  const pad = /^`|`$/.test(text) ? ' ' : '';
  return fence + pad + text.replace(/\s/g, ' ').replaceAll('|', String.raw`\|`) + pad + fence;
}
