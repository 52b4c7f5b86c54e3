/*
 * Builds the paragraphs above and below the text, and the page footer, from the metadata of the
 * page. `chromeHead` and `chromeFoot` pick the parts by the kind of page, and the helpers leave
 * out a part whose metadata is empty. Looks come from the roles in `sheet.chrome`; without them
 * just the title and the page footer remain. Nearly everything goes through `paragraph`, which
 * joins a role's look with overrides.
 */
import type * as Docx from 'docx';
import type { PageMeta } from '../../../../web/office/markdown/page-chrome.ts';
import { type DocxLibrary, gap, NO_FIRST_LINE, paragraphLook, runLook } from './looks.ts';
import type { Frame } from './chrome-roles.ts';
import { exact, type ExportRole } from './roles.ts';
import type { ExportStyleSheet } from './style-sheet.ts';

const IDEOGRAPHIC_SPACE = '\u3000';
/**
 * Used when a signer is named without a label.
 */
const SIGNER_FALLBACK = '签发人';

/**
 * Drops blank lines, and takes a missing list as an empty one.
 */
const shown = (lines: readonly string[] = []) => lines.filter((line) => line.trim() !== '');

/** A label that ends with a colon needs no blank after it. */
function joinMark(label = '', value = ''): string {
  // "Copies" and "A" give "Copies A", while "Copies:" and "A" give "Copies:A". Without a value the
  // result is empty, so a label never stands alone.
  return label && value && !/[：:]\s*$/.test(label) ? `${label} ${value}` : value && label + value;
}

/**
 * What the builders of head and foot share. `sheet.chrome` may be absent, which each of them
 * checks for itself.
 */
export interface Chrome {
  lib: DocxLibrary;
  sheet: ExportStyleSheet;
  meta: PageMeta;
  title: string;
  /** The width of the signature on the preview's paper, in twips; without it, it is reckoned from the text. */
  signWidth?: number;
}

type Look = Partial<ReturnType<typeof paragraphLook>> & Docx.IParagraphOptions;

/** A paragraph of a role. Each text gets the role's type. */
function paragraph(lib: DocxLibrary, role: ExportRole, texts: readonly (string | Docx.TextRun)[], look: Look = {}) {
  // Finished runs pass unchanged and must bring their own look. `look` replaces whole properties
  // of the role, so a caller that changes one part of `spacing` has to pass all of it.
  const children = texts.map((text) => (typeof text === 'string' ? new lib.TextRun({ ...runLook(role), text }) : text));
  return new lib.Paragraph({ ...paragraphLook(role), ...look, children });
}

/**
 * A height of 0 lets the frame grow with its content.
 */
function frameOf({ x, y, width }: Frame, wrap: 'notBeside' | 'none') {
  return {
    frame: {
      type: 'absolute',
      position: { x, y },
      width,
      height: 0,
      anchor: { horizontal: 'margin', vertical: 'page' },
      wrap,
    },
  } as const;
}

/** What stands above the text: the letterhead, the title, and the recipients or the abstract. */
export function chromeHead(chrome: Chrome): Docx.Paragraph[] {
  const { lib, sheet, meta, title } = chrome;
  const { page, roles } = sheet;
  const isLetter = page.id === 'halvorn' || page.id === 'official';
  const letterhead = isLetter ? letterheadOf(chrome) : [];
  // The line with the number or the signer already leaves room below it, so the title then gives
  // up its own room above.
  const isNumbered = page.id === 'halvorn' && !!(meta.docNumber || meta.signer);
  const { spacing } = paragraphLook(roles.title);
  const heading =
    title &&
    new lib.Paragraph({
      style: 'Title',
      ...(sheet.chrome && { spacing: { ...spacing, before: isNumbered ? 0 : spacing.before } }),
      children: [new lib.TextRun(title)],
    });
  const to =
    isLetter && sheet.chrome && meta.recipients && paragraph(lib, sheet.chrome.recipients, [`${meta.recipients}：`]);
  const lead = page.id === 'journal' ? abstractOf(chrome) : [];
  // Parts that do not apply are an empty string, undefined, null or false here, and the filter
  // takes them out.
  return [...letterhead, heading, to, ...lead].filter((part) => part instanceof lib.Paragraph);
}

function letterheadOf({ lib, sheet: { chrome, page }, meta }: Chrome): Docx.Paragraph[] {
  if (!chrome) return [];
  const { issuer, docNumber, signer, signerLabel } = meta;
  const marks = shown(meta.marks);
  const made = marks.map((mark) => paragraph(lib, chrome.marks, [mark]));
  // Marks stand in the flow of the text at the top of the page, so the issuer stays in the flow as
  // well when there are any.
  const frame = issuer && marks.length === 0 ? chrome.issuerFrame : null;

  if (issuer) {
    // The marks use up part of the way down to the issuer. Two of them at 432 twips leave about
    // 1120 of the 1984 twips in 35 mm.
    const above = chrome.issuerTop - marks.length * chrome.marks.line.value;
    if (!chrome.issuerFrame && above > 0) made.push(gap(lib, exact(above)));
    if (frame) {
      // Not in one frame with its rule, which LibreOffice would leave out.
      const { line, size, characterSpacing } = chrome.issuer;
      // Reckons every character as a full square, to know where the rule has to go. With 62 half
      // points and a spacing of 81, a character takes 701 twips; a frame of about 9638 holds 13 of
      // them, and a 14th starts a second line.
      const lines = Math.ceil(([...issuer].length * (size * 10 + characterSpacing)) / frame.width);
      const y = frame.y + lines * line.value + chrome.redline.before;
      made.push(paragraph(lib, chrome.issuer, [issuer], frameOf(frame, 'notBeside')));
      // The room above the rule is already part of `y`, so `before` is 0 here.
      made.push(paragraph(lib, { ...chrome.redline, before: 0 }, [], frameOf({ ...frame, y }, 'notBeside')));
    } else {
      // The wide rule has to reach over the margins by itself.
      const beyond = chrome.issuerFrame ? Math.round((page.contentWidth - chrome.issuerFrame.width) / 2) : 0;
      made.push(paragraph(lib, chrome.issuer, [issuer]));
      made.push(paragraph(lib, { ...chrome.redline, left: beyond, right: beyond }, []));
    }
  }

  if (docNumber || signer) {
    const role = chrome.docNumber;
    const { spacing } = paragraphLook(role);
    // The preview leaves out the room above a paragraph that follows a frame.
    if (frame) made.push(gap(lib, exact(role.before)));
    // The tab carries label and name to the right margin, where the tab stop below is set. That
    // works from the left only, so a line with a signer gives up the centred alignment of its
    // role.
    const signed = signer
      ? [
          new lib.TextRun({ ...runLook(role), children: [new lib.Tab(), signerLabel || SIGNER_FALLBACK] }),
          new lib.TextRun({ ...runLook(role), text: ' ', characterSpacing: 80 }),
          new lib.TextRun({ ...runLook(chrome.signerName), text: signer }),
        ]
      : [];
    made.push(
      paragraph(lib, role, [docNumber ?? '', ...signed], {
        ...(signer && { alignment: 'left', tabStops: [{ type: 'right', position: page.contentWidth }] }),
        ...(frame && { spacing: { ...spacing, before: 0 } }),
      }),
    );
  }
  return made;
}

/**
 * A label without its value is left out, and the rule below appears only when there is an abstract
 * or there are keywords.
 */
function abstractOf({ lib, sheet: { chrome }, meta }: Chrome): Docx.Paragraph[] {
  if (!chrome) return [];
  const labelled = (role: ExportRole, label = '', value = '') =>
    value
      ? [
          paragraph(lib, role, [
            new lib.TextRun({ ...runLook({ ...role, ...chrome.journalLabel }), text: label }),
            value,
          ]),
        ]
      : [];
  const made = [
    ...labelled(chrome.abstract, meta.abstractLabel, meta.abstract),
    ...labelled(chrome.keywords, meta.keywordsLabel, meta.keywords),
  ];
  return made.length > 0 ? [...made, paragraph(lib, chrome.journalRule, [])] : [];
}

/** What stands below the text: attachments, signature, copies and print, and the page for the attachments. */
export function chromeFoot(chrome: Chrome): Docx.Paragraph[] {
  const { lib, sheet, meta } = chrome;
  if (!sheet.chrome) return [];
  // A journal has no signature or copies, but it can still have a page for attachments.
  const letter = sheet.page.id === 'journal' ? [] : letterFoot(chrome);
  if (!meta.attachPage) return letter;
  const pageBreak = new lib.Paragraph({ indent: NO_FIRST_LINE, children: [new lib.PageBreak()] });
  return [...letter, pageBreak, paragraph(lib, sheet.chrome.attachPage, [meta.attachPageLabel ?? ''])];
}

function letterFoot({ lib, sheet, meta, signWidth }: Chrome): Docx.Paragraph[] {
  const { chrome, page } = sheet;
  if (!chrome) return [];
  const made: Docx.Paragraph[] = [];

  const note = joinMark(meta.attachmentLabel, meta.attachmentNote);
  if (note) {
    // The lines are breaks within one paragraph, so the room above and the indent of the role
    // apply once and not to every line.
    const lines = note.split('\n').map((text, at) => {
      const isFurther = at > 0 && { break: 1 };
      return new lib.TextRun({ ...runLook(chrome.attachment), text, ...isFurther });
    });
    made.push(paragraph(lib, chrome.attachment, lines));
  }

  const signs = shown(meta.sign);
  // The longest line decides, counted in characters and not in UTF-16 units. Six characters at 32
  // half points come to 1920 twips; the leading 0 covers a signature without lines.
  const reckoned = Math.max(0, ...signs.map((line) => [...line].length)) * chrome.sign.size * 10;
  // Pushes the signature to the right, so that its lines are centred on each other in a box as
  // wide as the longest. A `signWidth` that is missing or rounds to 0 falls back to the reckoned
  // width.
  const left = page.id === 'halvorn' ? Math.max(0, page.contentWidth - (Math.round(signWidth ?? 0) || reckoned)) : 0;
  // Another font may be a little wider, and then the last character would not fit.
  const spare = left > 0 && { right: -chrome.sign.size * 5 };
  for (const [at, line] of signs.entries()) {
    const role = { ...chrome.sign, left, ...spare, before: at === 0 ? chrome.sign.before : 0 };
    made.push(paragraph(lib, role, [line]));
  }

  if (meta.annotation) made.push(paragraph(lib, chrome.annotation, [`（${meta.annotation}）`]));
  made.push(...endOf({ lib, sheet, meta }));

  // The frame has a fixed place on the page, but its paragraph decides on which page. It therefore
  // has to come before the page break for the attachments.
  if (meta.footline && chrome.footline) {
    const { role, frame } = chrome.footline;
    made.push(paragraph(lib, role, [], frameOf(frame, 'none')));
  }
  return made;
}

/** Whom the document is copied to, and who printed it when, between thin rules. */
function endOf({ lib, sheet: { chrome, page }, meta }: Pick<Chrome, 'lib' | 'sheet' | 'meta'>): Docx.Paragraph[] {
  if (!chrome) return [];
  const { end, endInset } = chrome;
  const copies = joinMark(meta.ccLabel, meta.cc);
  // The tab moves the date to the stop at the right, which ends `endInset` before the margin.
  const date = meta.printedAt ? [new lib.TextRun({ ...runLook(end), children: [new lib.Tab(), meta.printedAt] })] : [];
  const rows = [
    ...(copies ? [{ texts: [IDEOGRAPHIC_SPACE + copies], look: {} }] : []),
    ...(meta.printer || meta.printedAt
      ? [
          {
            texts: [IDEOGRAPHIC_SPACE + (meta.printer ?? ''), ...date],
            look: { tabStops: [{ type: 'right', position: page.contentWidth - endInset }] } as const,
          },
        ]
      : []),
  ];
  // Each row draws the rule above itself and the last one also the rule below, so two rows have
  // three rules. Only the first keeps the room above.
  return rows.map(({ texts, look }, at) => {
    const { top, bottom } = end.border;
    const border = at === rows.length - 1 ? { top, bottom } : { top };
    return paragraph(lib, { ...end, border, before: at === 0 ? end.before : 0 }, texts, look);
  });
}

/** The number of each page, between dashes. */
export function sheetFooter(lib: DocxLibrary, { roles, footer }: ExportStyleSheet): Docx.Paragraph {
  // The footer's settings win over the body's, and digits and dashes are set with a fixed Latin
  // font.
  const look = runLook({ ...roles.body, ...footer, latin: 'Times New Roman' });
  return new lib.Paragraph({
    alignment: 'center',
    spacing: { before: 0, after: 0, line: 240, lineRule: 'auto' },
    indent: { left: 0, right: 0, ...NO_FIRST_LINE },
    children: [
      new lib.TextRun({ ...look, text: '— ' }),
      new lib.TextRun({ ...look, children: [lib.PageNumber.CURRENT] }),
      new lib.TextRun({ ...look, text: ' —' }),
    ],
  });
}
