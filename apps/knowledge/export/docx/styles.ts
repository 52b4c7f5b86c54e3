/*
 * Turns the roles of a style sheet into the styles of the Word file. Each role passes through
 * runLook and paragraphLook, and the result fills one of the library's default styles or a
 * paragraph style with its own id. NAMED_STYLES points to these styles by id, so the two have to
 * change together.
 */
import type * as Docx from 'docx';
import { paragraphLook, runLook } from './looks.ts';
import type { ExportRole, ParagraphRole, Roles } from './roles.ts';

/** The roles that are styles of the Word file; "body" is its plain text. The others are formatted where they stand. */
export const NAMED_STYLES: Partial<Record<ParagraphRole, string>> = {
  heading1: 'Heading1',
  heading2: 'Heading2',
  heading3: 'Heading3',
  heading4: 'Heading4',
  heading5: 'Heading5',
  heading6: 'Heading6',
  chapter: 'Heading2',
  quote: 'Quote',
  list: 'ListParagraph',
  code: 'HTMLPreformatted',
  caption: 'Caption',
};

const look = (role: ExportRole) => ({ run: runLook(role), paragraph: paragraphLook(role) });

/**
 * The outline level counts from 0, so heading1 passes 0 and heading6 passes 5.
 */
function headingLook(role: ExportRole, outlineLevel: number) {
  const { run, paragraph } = look(role);
  return { run, paragraph: { ...paragraph, outlineLevel } };
}

export function documentStyles(roles: Roles): Docx.IStylesOptions {
  // The document's defaults take only these three from the body; its alignment, spacing and indent
  // are in Normal.
  const { font, size, color } = runLook(roles.body);
  // After a quote or a caption, Word goes on in plain text. The code style leaves this out, so a
  // new paragraph there stays code.
  const plain = { basedOn: 'Normal', next: 'Normal', quickFormat: true };
  const normal = { run: runLook(roles.body), paragraph: { ...paragraphLook(roles.body), widowControl: true } };
  return {
    default: {
      document: { run: { font, size, color } },
      title: look(roles.title),
      heading1: headingLook(roles.heading1, 0),
      heading2: headingLook(roles.heading2, 1),
      heading3: headingLook(roles.heading3, 2),
      heading4: headingLook(roles.heading4, 3),
      heading5: headingLook(roles.heading5, 4),
      heading6: headingLook(roles.heading6, 5),
      listParagraph: look(roles.list),
      caption: { ...plain, ...look(roles.caption) },
    },
    paragraphStyles: [
      { id: 'Normal', name: 'Normal', quickFormat: true, ...normal },
      { id: 'Quote', name: 'Quote', ...plain, ...look(roles.quote) },
      { id: 'HTMLPreformatted', name: 'HTML Preformatted', basedOn: 'Normal', ...look(roles.code) },
    ],
  };
}
