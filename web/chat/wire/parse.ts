/*
 * Turns the text of a sent message back into the files, apps, mentions and words it was composed
 * of, and readies a handed-over draft for a composer. Text with reference markers takes a path of
 * its own. Otherwise lines are taken off the front as notes until one is not a note, then a lead
 * sentence is dropped, and the rest is the user's text. The draft path runs on top of this and
 * keeps just the files and the text.
 */
import { type AppRef, collectComposeRefs, type ComposeFile } from '../../../src/common/compose-refs.ts';
import type { MentionCandidate, MentionItem } from '../../../src/common/mention.ts';
import { stripMountedDirDraft } from '../../../src/common/mounted-listing.ts';
import { fileNameOf, hasRefMarkers, inlineRefParts, plainRefText } from '../../../src/common/ref-markers.ts';
import { t } from '../../core/i18n/translate.ts';
import { isComposeImage, makeComposeFile } from './compose-file.ts';
import { liftInlineMentions, matchMentionLine } from './mention-notes.ts';
import { captureTemplate, prefixPattern, templatesOf } from './patterns.ts';

export interface UserMessage {
  files: ComposeFile[];
  apps: AppRef[];
  mentions: MentionItem[];
  /** The user's own words. */
  text: string;
  /** The chips stand inside the sentence, in `parts`. */
  inline?: true;
  parts?: NonNullable<ReturnType<typeof inlineRefParts>>;
}

/**
 * `takeNote` fills these arrays in place. Mentions stay candidates until `liftInlineMentions`
 * finds them in the text.
 */
interface Notes {
  files: ComposeFile[];
  apps: AppRef[];
  mentions: MentionCandidate[];
}

const FILE_NOTES = ['uploadedNote', 'uploadedImageNote', 'mountedDirNote'] as const;
const LEADS = ['filesDraftLead', 'appDraftLead', 'mentionDraftLead'] as const;

/** Reads a sent message back, whether it holds reference markers or is the text that the model got. */
export function parseUserMessage(content: string | null | undefined): UserMessage {
  if (content && hasRefMarkers(content)) return markerUserMessage(content);

  // The folder listing stands in front of the notes, so it must go first or the loop below would
  // stop at its first line.
  const visible = stripMountedDirDraft(content ?? '');
  const notes: Notes = { files: [], apps: [], mentions: [] };
  let rest = visible;
  while (takeNote(rest.split('\n', 1)[0]?.trim() ?? '', notes)) rest = shiftComposeLine(rest);
  rest = withoutLead(rest);

  const { files, apps, mentions } = notes;
  // `Please handle the file docs/a.txt: sum it up` gives the path `docs/a.txt` and the request
  // `sum it up`.
  const [path, request] = captureTemplate(rest, 'askOstrelDraft', prefixPattern) ?? [];
  if (path) files.push({ path, name: fileNameOf(path), kind: 'ask', isImage: isComposeImage(path), imgErr: false });

  // Nothing was recognised, so the text goes back with its spacing, and with a lead sentence that
  // the user may have typed. Blank text becomes empty.
  if (files.length + apps.length + mentions.length === 0) {
    return { files, apps, mentions: [], text: visible.trim() && visible };
  }
  // An empty request must stay empty, which is why this is `??` and not `||`.
  return { files, apps, ...liftInlineMentions((request ?? rest).trim(), mentions) };
}

function markerUserMessage(text: string): UserMessage {
  const parts = inlineRefParts(text) ?? [];
  return { ...collectComposeRefs({ text }), text: plainRefText(text).trim(), inline: true, parts };
}

/** Adds what the line names to `notes`; false when it is no note. */
function takeNote(line: string, notes: Notes): boolean {
  for (const key of FILE_NOTES) {
    const [path] = captureTemplate(line, key) ?? [];
    if (!path) continue;
    const name = fileNameOf(path);
    // For other notes this is `false`, and spreading it adds nothing.
    const folder = key === 'mountedDirNote' && { dir: true, mount: name };
    notes.files.push({ path, name, isImage: key === 'uploadedImageNote', imgErr: false, ...folder });
    return true;
  }

  const [title, key, dir] = captureTemplate(line, 'citedAppNote') ?? [];
  const mention = key ? null : matchMentionLine(line);
  // A dash is how `composeWireText` writes an app without a directory.
  if (key) notes.apps.push({ title, key, dir: dir === '-' ? '' : dir });
  if (mention) notes.mentions.push(mention);
  return !!(key || mention);
}

/** The text after its first line, and after an empty one that follows it. */
function shiftComposeLine(text: string): string {
  const end = text.indexOf('\n');
  return end < 0 ? '' : text.slice(end + 1).replace(/^\n/, '');
}

function withoutLead(rest: string): string {
  const text = rest.trimStart();
  // The lead must fill its line: with more words after it on that line, it counts as the user's
  // own.
  const lead = LEADS.flatMap(templatesOf).find((line) => text === line || text.startsWith(`${line}\n`));
  return lead ? text.slice(lead.length).replace(/^\n+/, '') : rest;
}

export interface ComposerContent {
  files: ComposeFile[];
  text: string;
  hint: string;
  multiLead?: boolean;
}

/** What a composer should show for a draft that was handed to it; null when the draft is to go in as it is. */
export function parseDraftToCompose(draft: string | null | undefined): ComposerContent | null {
  const trimmed = draft?.trim() ?? '';
  if (!trimmed || hasRefMarkers(trimmed)) return { files: [], text: trimmed, hint: '' };
  // The check covers both languages, since the draft may not be in the current one.
  if (/已挂载本地目录|Mounted local folder/.test(trimmed)) return null;

  const parsed = parseUserMessage(draft);
  if (parsed.files.length === 0) return null;
  const files = parsed.files.map(({ path, name, kind, isImage }) => makeComposeFile(path, name, 0, kind, isImage));
  // Two uploads make a batch; an upload beside an `ask` file does not.
  const multiLead = files.filter((file) => file.kind !== 'ask').length > 1;
  return { files, text: parsed.text, hint: multiLead ? t('filesDraftLead') : '', multiLead };
}
