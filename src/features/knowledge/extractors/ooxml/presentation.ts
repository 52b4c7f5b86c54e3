import { type PackageFiles, relMap, resolveZip, textFile } from './package.ts';
import { attr, tags, textOf } from './xml-scan.ts';

const PRESENTATION = 'ppt/presentation.xml';
const SLIDE_PART = /^ppt\/slides\/slide(\d+)\.xml$/i;

/** The end of a line within a paragraph, at which its words must not run together. */
const LINE_BREAK = /<(?:\w+:)?br(?=[\s>/])/g;

function slideParas(files: PackageFiles, part: string): string[] {
  const xml = textFile(files, part).replace(LINE_BREAK, '<t> </t>$&');
  const paragraphs = Array.from(tags(xml, 'p'), ({ body }) => textOf(body));
  return paragraphs.map((text) => text.replace(/[ \t\r\n]+/g, ' ').trim()).filter(Boolean);
}

function notesOf(files: PackageFiles, slide: string): string[] {
  const notes = [...relMap(files, slide).values()].find(({ type, target }) => /notesSlide/i.test(type || target));
  return notes ? slideParas(files, resolveZip(slide, notes.target)) : [];
}

function listSlides(files: PackageFiles): string[] {
  const relationships = relMap(files, PRESENTATION);
  const targets = [...tags(textFile(files, PRESENTATION), 'sldId')].flatMap(
    ({ attrs }) => relationships.get(attr(attrs, 'r:id'))?.target || [],
  );
  if (targets.length > 0)
    return targets.map((target) => (SLIDE_PART.test(target) ? target : resolveZip(PRESENTATION, target)));
  const numberOf = (part: string) => Number(SLIDE_PART.exec(part)?.[1]);
  return [...files.keys()].filter((name) => SLIDE_PART.test(name)).sort((a, b) => numberOf(a) - numberOf(b));
}

/** Each slide that has any text, under its number as a heading; the speaker's notes follow the slide's own text. */
export function pptxText(files: PackageFiles): string {
  return listSlides(files)
    .flatMap((slide, index) => {
      const lines = [...slideParas(files, slide), ...notesOf(files, slide)];
      return lines.length > 0 ? [`# ${index + 1}`, ...lines] : [];
    })
    .join('\n');
}
