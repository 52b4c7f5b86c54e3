import type { DrawingObject, Paragraph, Shape } from '../../suite/drawing/model.ts';
import { paragraphText } from '../../suite/drawing/text/changes.ts';
import { edited } from '../../suite/source/origins.ts';
import type { Sheet } from './deck.ts';

/** The speaker's notes as plain text. A line break within a paragraph is U+2028 here. */

const BREAK = '\u2028';

const isBody = (object: DrawingObject): object is Shape =>
  object.kind === 'shape' && object.placeholder?.type === 'body';

/** A line break has a character of its own here, as line ends part paragraphs. */
const shownText = (paragraph: Paragraph): string => paragraphText(paragraph).replaceAll('\n', BREAK);

export function notesText(page: Sheet | null): string {
  const paragraphs = page?.objects.find(isBody)?.text?.paragraphs ?? [];
  return paragraphs.map(shownText).join('\n');
}

/** A page for the notes of a slide that had none. Its two objects stand where the master has them. */
const emptyPage = (): Sheet => {
  const common = { kind: 'shape', x: 0, y: 0, w: 0, h: 0, geom: 'rect', placed: 'by-layout' } as const;
  return {
    objects: [
      { ...common, id: '2', name: 'Slide Image 1', placeholder: { type: 'sldImg' } },
      { ...common, id: '3', name: 'Notes 2', placeholder: { type: 'body', idx: 1 }, text: { paragraphs: [] } },
    ],
  };
};

/** The page with other words. Paragraphs whose text is the same keep all they are. */
export function withNotesText(page: Sheet | null, text: string): Sheet {
  const sheet = page?.objects.some(isBody) ? page : emptyPage();
  const body = sheet.objects.find(isBody);
  if (!body) return sheet;
  const old = body.text?.paragraphs ?? [];
  const lines = text.split('\n');
  const isSame = (line: string | undefined, paragraph: Paragraph | undefined) =>
    line !== undefined && paragraph !== undefined && shownText(paragraph) === line;
  let [start, end] = [0, 0];
  while (isSame(lines[start], old[start])) start++;
  const most = Math.min(lines.length, old.length) - start;
  while (end < most && isSame(lines.at(-1 - end), old.at(-1 - end))) end++;
  const written = lines
    .slice(start, lines.length - end)
    .map((line, i) => withLine(old[start + i] ?? old[start - 1], line));
  const paragraphs = [...old.slice(0, start), ...written, ...old.slice(old.length - end)];
  const changed = edited(body, { text: { ...body.text, paragraphs } });
  return edited(sheet, { objects: sheet.objects.map((object) => (object === body ? changed : object)) });
}

function withLine(like: Paragraph | undefined, line: string): Paragraph {
  const props = like?.runs[0]?.props ?? {};
  const runs = line
    .split(BREAK)
    .flatMap((text, i) => [
      ...(i > 0 ? [{ text: '\n', props, br: true as const }] : []),
      ...(text ? [{ text, props }] : []),
    ]);
  return { props: like?.props ?? {}, runs };
}
