/*
 * Turns the blocks of a document into `docx` paragraphs and tables for the body of a Word file.
 * `bodyChildren` holds the library, the style sheet and the media, and its inner functions share
 * them; table cells go back through the same paragraph and media functions as the top level. The
 * height of a picture travels upwards, from `pictureRun` through `runsOf` to `paragraphOf`, which
 * loosens a fixed line height where the picture needs more. Media that cannot be found or fitted
 * leaves nothing behind instead of failing the export.
 */
import type * as Docx from 'docx';
import type { ExportBlock, ExportRun, ParagraphBlock, TableBlock, TextRun } from '../blocks/blocks.ts';
import type { ExportedMedia, Picture } from '../media/pictures.ts';
import { fitExportTableColumns, tableMinColumn } from './column-widths.ts';
import { borderOf, type DocxLibrary, fontOf, gap, NO_FIRST_LINE, paragraphLook, runLook } from './looks.ts';
import { listLook } from './numbering.ts';
import { fitExportImage, pxToHalfPoints, pxToTwip } from './picture-size.ts';
import type { ExportRole } from './roles.ts';
import type { ExportStyleSheet } from './style-sheet.ts';
import { NAMED_STYLES } from './styles.ts';

/** A picture stands in a line, which is a little higher than the picture. */
const LINE_ROOM = 400;
const ALIGNMENTS = ['left', 'center', 'right'] as const;

/**
 * What the inner functions close over. `media` is looked up by id and gives a picture, a text that
 * stands in its place, or nothing.
 */
interface Body {
  lib: DocxLibrary;
  sheet: ExportStyleSheet;
  media: ExportedMedia;
}

/** The document's own text, as the paragraphs and tables of a Word file. */
export function bodyChildren({ lib, sheet, media }: Body, blocks: readonly ExportBlock[]): Docx.FileChild[] {
  const { page, roles, table: rules } = sheet;
  const room = { width: page.contentWidth, height: page.contentHeight - LINE_ROOM };

  return blocks.flatMap((block): Docx.FileChild[] => {
    if (block.kind === 'para') return [paragraphOf(block)];
    if (block.kind === 'media') return mediaParagraphs(block.id);
    // The gap behind a table is always written, since Word joins two tables that follow each other
    // directly. The one before it depends on the style sheet.
    const before = rules.gapBefore ? [gap(lib, rules.gapBefore)] : [];
    return [...before, tableOf(block), gap(lib, rules.gapAfter)];
  });

  function paragraphOf(block: ParagraphBlock, align?: string): Docx.Paragraph {
    const role = roles[block.role];
    const style = NAMED_STYLES[block.role];
    // A role with a named style leaves its look to that style, and body text carries none of its
    // own. The remaining roles have the look written on the paragraph and on each run.
    const isDirect = !style && block.role !== 'body';
    const { children, height } = runsOf(block.runs, isDirect ? runLook(role) : {});
    // `alignment`, `spacing` and `indent` are taken out because the spreads below replace them
    // whole. Whoever sets one part of them has to spread the rest in again.
    const { alignment, spacing, indent, ...look } = paragraphLook(role);
    const isFlat = block.indent === false || block.role === 'chapter';
    // A cell may hand in some other word for its alignment. That is ignored, and the role's own
    // alignment stays, or the centre for a chapter.
    const wanted = ALIGNMENTS.find((name) => name === align) ?? (block.role === 'chapter' ? 'center' : undefined);
    const after = block.last && role.blockAfter ? role.blockAfter : undefined;
    // A picture 900 twips high in an exact line of 560 turns the rule into `atLeast`, so that the
    // line grows. A line without pictures has height 0 and keeps its rule.
    const isHigher = role.line.rule === 'exact' && height > role.line.value;
    // The order of the spreads matters, since a later one wins: the flat indent over the role's,
    // the wanted alignment over the role's, and the list's look over both.
    return new lib.Paragraph({
      ...(style && { style }),
      ...(isDirect && { ...look, alignment, spacing, indent }),
      ...(isFlat && { indent: { ...(isDirect && indent), ...NO_FIRST_LINE } }),
      ...(wanted && { alignment: wanted }),
      ...(block.list && listLook(sheet, block.list)),
      // All of it: in a line of a fixed height, a picture would be cut off.
      ...((after !== undefined || isHigher) && {
        spacing: { ...spacing, ...(after !== undefined && { after }), ...(isHigher && { lineRule: 'atLeast' }) },
      }),
      children,
    });
  }

  /** `height` is that of the highest picture, in twips. */
  function runsOf(runs: readonly ExportRun[], base: Docx.IRunPropertiesOptions) {
    let height = 0;
    // Media without an entry, and pictures that cannot be drawn, drop out of the line. Media that
    // became text takes the look of the runs around it.
    const children = runs.flatMap((run): Docx.ParagraphChild[] => {
      if ('br' in run) return [new lib.TextRun({ ...base, break: 1 })];
      if ('text' in run) return [textRun(run, base)];
      const found = media.get(run.media);
      if (!found) return [];
      if ('text' in found) return [new lib.TextRun({ ...base, text: found.text })];
      const picture = pictureRun(found, found.depth);
      height = Math.max(height, picture?.height ?? 0);
      return picture ? [picture.run] : [];
    });
    return { children, height };
  }

  function textRun(run: TextRun, base: Docx.IRunPropertiesOptions): Docx.ParagraphChild {
    const { inlineCode, linkColor, mark } = sheet;
    // The run's own marks come after `base` and so win over the role. The link colour comes after
    // the code look, and marks or code without a setting in the sheet stay plain. A text "a\tb"
    // becomes "a", a tab and "b".
    const made = new lib.TextRun({
      ...base,
      ...(run.bold && { bold: true }),
      ...(run.italic && { italics: true }),
      ...(run.underline && { underline: { type: 'single' } }),
      ...(run.strike && { strike: true }),
      ...(run.sup && { superScript: true }),
      ...(run.sub && { subScript: true }),
      ...(run.mark && mark && { highlight: mark }),
      ...(run.code && inlineCode && codeLook(roles.body, inlineCode)),
      ...(run.href && linkColor && { color: linkColor }),
      // Word shows a tab character in a text as a blank.
      ...(run.text.includes('\t')
        ? { children: run.text.split('\t').flatMap((text, at) => (at > 0 ? [new lib.Tab(), text] : [text])) }
        : { text: run.text }),
    });
    return run.href ? new lib.ExternalHyperlink({ link: run.href, children: [made] }) : made;
  }

  /** `depth` is how far the picture reaches below the line of text. */
  function pictureRun({ bytes, type, width, height }: Picture, depth = 0) {
    // The size is fitted to the room on the page. Without a usable size or any bytes there is no
    // picture, and callers must expect null.
    const transformation = fitExportImage({ width, height }, room);
    if (!transformation || bytes.length === 0) return null;
    // The depth shrinks with the picture: 4 px below the line in a picture 40 px high come to 2 px
    // when it is shown 20 px high. Word places text in half points, hence the rounding before it
    // is written in points.
    const lowered = Math.round(pxToHalfPoints((depth * transformation.height) / height));
    const run = lowered > 0 && { run: { position: `-${lowered / 2}pt` as const } };
    return {
      run: new lib.ImageRun({ type, data: bytes, transformation, ...run }),
      height: pxToTwip(transformation.height),
    };
  }

  function mediaParagraphs(id: string): Docx.Paragraph[] {
    const found = media.get(id);
    if (!found) return [];
    if ('text' in found) {
      if (found.code) {
        // Each line of code is a paragraph of its own, and the last one alone is marked `last`, so
        // that the room after the block comes once.
        const lines = found.text.split('\n');
        return lines.map((text, at) =>
          paragraphOf({ kind: 'para', role: 'code', runs: [{ text }], ...(at === lines.length - 1 && { last: true }) }),
        );
      }
      return [paragraphOf({ kind: 'para', role: 'body', runs: [{ text: found.text }], indent: false }, 'center')];
    }
    // A picture on its own has no line of text to sink below, so no depth is passed. Its paragraph
    // uses automatic line spacing, which grows with the picture.
    const picture = pictureRun(found);
    if (!picture) return [];
    return [
      new lib.Paragraph({
        alignment: 'center',
        spacing: { before: 0, after: 0, line: 240, lineRule: 'auto' },
        indent: { left: 0, right: 0, ...NO_FIRST_LINE },
        children: [picture.run],
      }),
    ];
  }

  function tableOf({ rows, headerRows, widths }: TableBlock): Docx.Table {
    // The widths add up to the full text width, with the rounding left to the last column. Three
    // equal shares of 10000 give 3333, 3333 and 3334.
    const columnWidths = fitExportTableColumns(widths, page.contentWidth, tableMinColumn(sheet));
    const { borders, cellMargin, headerBottom, headerShade } = rules;
    const places = columnsOfCells(rows);
    // A cell is as wide as the columns it spans. One that begins beyond the known columns would
    // come to 0 and takes the width of the first instead.
    const widthOf = (column: number, span: number) =>
      columnWidths.slice(column, column + span).reduce((sum, width) => sum + width, 0) || (columnWidths[0] ?? 0);
    // An edge without a rule is written as an explicit `none`, so that it is not left to a
    // default.
    const none = { style: 'none', size: 0, color: 'auto' } as const;
    const side = (name: keyof typeof borders) => (borders[name] ? borderOf(borders[name]) : none);
    return new lib.Table({
      width: { size: page.contentWidth, type: 'dxa' },
      columnWidths,
      layout: 'fixed',
      margins: { marginUnitType: 'dxa', ...cellMargin },
      borders: {
        top: side('top'),
        bottom: side('bottom'),
        left: side('left'),
        right: side('right'),
        insideHorizontal: side('insideH'),
        insideVertical: side('insideV'),
      },
      rows: rows.map((cells, r) => {
        // The index of a cell in its row is not its column once a cell from above reaches down, so
        // the widths go by these places.
        const columns = places[r] ?? [];
        const isHead = r < headerRows;
        // The rule below the head belongs to the last header row alone. With no header rows the
        // index is -1, which matches no row.
        const rule = r === headerRows - 1 ? headerBottom : undefined;
        return new lib.TableRow({
          cantSplit: true,
          children: cells.map(
            ({ align, columnSpan, rowSpan, blocks: inner }, c) =>
              new lib.TableCell({
                width: { size: widthOf(columns[c] ?? c, columnSpan), type: 'dxa' },
                columnSpan,
                rowSpan,
                ...(isHead && headerShade && { shading: { type: 'clear', fill: headerShade, color: 'auto' } }),
                ...(rule && { borders: { bottom: borderOf(rule) } }),
                children: cellParagraphs(inner, align),
              }),
          ),
        });
      }),
    });
  }

  // Paragraphs take the alignment of the cell, while media keeps its own. A table inside a cell is
  // left out.
  function cellParagraphs(inner: readonly ExportBlock[], align: string): Docx.Paragraph[] {
    const paragraphs = inner.flatMap((block) => {
      if (block.kind === 'para') return [paragraphOf(block, align)];
      return block.kind === 'media' ? mediaParagraphs(block.id) : [];
    });
    // Word needs at least one paragraph in every cell, an empty cell included.
    return paragraphs.length > 0 ? paragraphs : [new lib.Paragraph({})];
  }
}

/** The column in which each cell begins, behind those that reach down from the rows above. */
function columnsOfCells(rows: TableBlock['rows']): number[][] {
  // For each column, the first row in which it is free again. If the first cell of row 0 spans two
  // rows, column 0 holds 2, and the first cell of row 1 moves on to column 1.
  const takenUntil: number[] = [];
  return rows.map((cells, row) => {
    let column = 0;
    return cells.map(({ columnSpan, rowSpan }) => {
      while ((takenUntil[column] ?? 0) > row) column++;
      const start = column;
      for (; column < start + columnSpan; column++) takenUntil[column] = row + rowSpan;
      return start;
    });
  });
}

/**
 * Keeps the body's fonts but asks for the monospaced variant, with the size and shade that the
 * sheet sets for code.
 */
function codeLook({ font, latin }: ExportRole, { size, shade }: { size: number; shade: string }) {
  return {
    font: fontOf({ font, latin, mono: true }),
    size,
    shading: { type: 'clear', fill: shade, color: 'auto' },
  } as const;
}
