/*
 * Derives the paragraph looks of everything around the text from the page and the body role. There
 * are two layouts, one for the page `halvorn` and one for the others. `issuerFrame` and `footline`
 * are null outside `halvorn`, and the code that builds the paragraphs takes its branches from
 * that. Lengths are in twips, type sizes in half points.
 */
import { type ExportPageSpec, mmToTwip } from './page-spec.ts';
import { edge, exact, type ExportRole, indented, type Roles } from './roles.ts';

const RED = 'FF0000';
/**
 * About 580 twips.
 */
const LINE_PITCH = mmToTwip(10.23);

/** An absolute place on the page: from the left margin, and from the top edge of the paper. */
export interface Frame {
  /**
   * May be negative, and then the frame begins in the left margin.
   */
  x: number;
  y: number;
  width: number;
}

/**
 * Taken from the returned object, so that a new role needs no second declaration and the null
 * cases stay visible to callers.
 */
export type ChromeRoles = ReturnType<typeof chromeRoles>;

/** Letterhead, signature and foot of official documents, and a journal's abstract. */
export function chromeRoles({ id, size }: ExportPageSpec, { body }: Roles) {
  const isHouseStyle = id === 'halvorn';
  // Both have to be 0, since Word prefers an indent counted in characters to one given as a
  // length.
  const flat = { firstLine: 0, firstLineChars: 0 };
  // Starts from the body role, so what is not named here follows the body. `flat` comes last to
  // take away the first-line indent.
  const plain: ExportRole = {
    ...body,
    font: 'fang',
    size: 32,
    line: exact(isHouseStyle ? 560 : LINE_PITCH),
    align: 'left',
    ...flat,
  };
  const centred = { ...plain, align: 'center' } as const;
  // Wider than the text: over a text 156 mm wide it would stand out by 7 mm on both sides.
  const wide = { x: -mmToTwip(7), width: mmToTwip(170) };
  const small = { ...body, size: 21, line: exact(360), after: 120, align: 'both' } as const;
  const thinRule = { top: edge(6, '000000', 2), bottom: edge(6, '000000', 2) };
  // Centred here only within the room that is left once the foot has set a left indent. The other
  // layout ends 1280 twips before the right margin.
  const sign: ExportRole = isHouseStyle
    ? { ...centred, before: 1120 }
    : { ...plain, align: 'right', before: LINE_PITCH, right: 1280 };

  return {
    marks: { ...plain, font: 'hei', line: exact(432) },
    /** From the top of the text to the issuing authority. */
    issuerTop: mmToTwip(35),
    issuer: {
      ...centred,
      font: 'xbs',
      color: RED,
      ...(isHouseStyle
        ? { size: 62, line: exact(682), characterSpacing: 81 }
        : { size: 44, line: exact(550), characterSpacing: 0 }),
    },
    issuerFrame: isHouseStyle ? { ...wide, y: mmToTwip(30) } : null,
    redline: {
      ...plain,
      before: mmToTwip(4),
      ...(isHouseStyle
        ? { line: exact(69), border: { top: edge(24, RED), bottom: edge(8, RED) } }
        : { line: exact(20), border: { bottom: edge(23, RED) } }),
    },
    docNumber: { ...centred, line: exact(LINE_PITCH), before: 128, after: isHouseStyle ? 1120 : 0 },
    signerName: { ...plain, font: 'kai' },
    recipients: { ...plain, after: LINE_PITCH },
    attachment: { ...plain, before: LINE_PITCH, ...indented(32) },
    sign,
    annotation: { ...plain, font: 'kai', before: LINE_PITCH, ...indented(32) },
    footline: isHouseStyle
      ? {
          frame: { ...wide, y: size.height - mmToTwip(20) - 127 },
          role: { ...plain, line: exact(70), border: { top: edge(6, RED), bottom: edge(24, RED) } },
        }
      : null,
    end: { ...plain, size: 28, line: exact(420), before: mmToTwip(16), border: thinRule },
    /** The date of printing ends this far before the margin. */
    endInset: 280,
    attachPage: { ...plain, font: 'hei', line: exact(560) },
    abstract: { ...small, font: 'kai', ...indented(21) },
    keywords: { ...small, font: 'song', ...flat },
    journalLabel: { font: 'hei' },
    journalRule: { ...body, ...flat, line: exact(20), before: 160, after: 240, border: { bottom: edge(3) } },
  } as const;
}
