/*
 * Builds two texts for a sheet's comments: the list with authors and contents, and the hidden
 * boxes in the old drawing language. The two functions share no state. A box names its comment
 * only by row and column, so both need to be given the same list.
 */
import { NS } from '../../suite/package/namespaces.ts';
import { XML_DECLARATION } from '../../suite/package/relationships.ts';
import { basisOf } from '../../suite/source/origins.ts';
import { cellName } from '../model/ranges.ts';
import type { Comment } from '../model/rules.ts';
import { tag, textTag } from './text.ts';

/** The comments of a sheet that has no part with them yet. */
export function commentsXml(comments: readonly Comment[]): string {
  // A set keeps the order of first appearance, so an author's id is the position in this list:
  // authors A, B, A get the ids 0, 1, 0.
  const authors = [...new Set(comments.map(({ author }) => author))];
  const entries = comments.map((comment) => {
    const { r, c, author, text } = comment;
    // A copy keeps the fonts of its text, where the text can stand by itself.
    const [old] = /<text>[^]*<\/text>/.exec(basisOf(comment) ?? '') ?? [];
    return tag(
      'comment',
      { ref: cellName(r, c), authorId: authors.indexOf(author) },
      old ?? tag('text', {}, textTag('t', text)),
    );
  });
  return (
    `${XML_DECLARATION}<comments xmlns="${NS.s}">` +
    tag('authors', {}, ...authors.map((author) => textTag('author', author))) +
    `${tag('commentList', {}, ...entries)}</comments>`
  );
}

const LINES = 4;

/** The boxes in which programs show those comments, as the old drawing language has them. */
export function commentBoxes(comments: readonly Comment[]): string {
  const boxes = comments.map(({ r, c, text }, i) => {
    // The lines of the text plus one row for each full 24 characters, held between 4 and 20: 100
    // characters in 3 lines give 3 + 4 = 7.
    const height = Math.max(LINES, Math.min(20, text.split('\n').length + Math.floor(text.length / 24)));
    // The box starts one row above its cell, except in row 0, which has none above it.
    const top = Math.max(0, r - 1);
    // Rows and columns count from 0. The anchor has column, offset, row, offset for two corners: r
    // = 5, c = 2 and height 4 give 3, 15, 4, 2, 5, 15, 8, 4.
    return (
      `<v:shape id="_x0000_s${1025 + i}" type="#_x0000_t202" style="position:absolute;visibility:hidden" fillcolor="#ffffe1" o:insetmode="auto">` +
      '<v:fill color2="#ffffe1"/><v:shadow on="t" color="black" obscured="t"/><v:path o:connecttype="none"/>' +
      '<v:textbox style="mso-direction-alt:auto"><div style="text-align:left"></div></v:textbox>' +
      '<x:ClientData ObjectType="Note"><x:MoveWithCells/><x:SizeWithCells/>' +
      `<x:Anchor>${[c + 1, 15, top, 2, c + 3, 15, top + height, 4].join(', ')}</x:Anchor>` +
      `<x:AutoFill>False</x:AutoFill><x:Row>${r}</x:Row><x:Column>${c}</x:Column></x:ClientData></v:shape>`
    );
  });
  return (
    '<xml xmlns:v="urn:schemas-microsoft-com:vml" xmlns:o="urn:schemas-microsoft-com:office:office" xmlns:x="urn:schemas-microsoft-com:office:excel">' +
    '<o:shapelayout v:ext="edit"><o:idmap v:ext="edit" data="1"/></o:shapelayout>' +
    '<v:shapetype id="_x0000_t202" coordsize="21600,21600" o:spt="202" path="m,l,21600r21600,l21600,xe">' +
    `<v:stroke joinstyle="miter"/><v:path gradientshapeok="t" o:connecttype="rect"/></v:shapetype>${boxes.join('')}</xml>`
  );
}
