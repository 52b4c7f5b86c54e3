import {
  formatHalvornWrittenAt,
  formatWrittenAt,
  hasOfficialHeader,
  type OfficialForm,
  type PreviewStyle,
  secrecyLine,
} from '../../../src/common/knowledge/official-doc.ts';
import type { PageMeta } from '../../../web/office/markdown/page-chrome.ts';
import type { Tr } from '../texts/dictionary.ts';

export interface PageFacts {
  style: PreviewStyle;
  /** With the base's own issuing authority where the document names none. */
  official: OfficialForm;
  summary: string;
  tags: readonly string[];
}

export const isOfficialStyle = (style: PreviewStyle) => style === 'halvorn' || style === 'official';
export const isPaperStyle = (style: PreviewStyle) => style !== 'note';

/** The keywords of a journal article. */
export function journalKeywordText(tags: readonly string[] | string): string {
  const words = typeof tags === 'string' ? tags.split(/[,，;；]/) : tags;
  return words.flatMap((word) => word.trim() || []).join('；');
}

/** In the house style, attachments that a document names begin on a page of their own. */
const showHalvornAttachPage = ({ style, official }: PageFacts) =>
  style === 'halvorn' && official.attachmentNote.trim() !== '';

/** What stands around the text on paper: a letterhead and its foot, or an abstract. */
export function paperPageMeta(facts: PageFacts, tr: Tr): PageMeta {
  const { style, official, summary, tags } = facts;
  const attachPage = showHalvornAttachPage(facts);
  const attachment = { attachPage, attachPageLabel: attachPage ? tr('odocAttachPage') : '' };
  if (style === 'journal') {
    return {
      ...attachment,
      abstract: summary.trim(),
      abstractLabel: tr('journalAbstract'),
      keywords: journalKeywordText(tags),
      keywordsLabel: tr('journalKeywords'),
    };
  }
  if (!isOfficialStyle(style)) return attachment;
  const { issuer, docNumber, signer, recipients, attachmentNote, annotation, cc, printer } = official;
  const shownAsWritten = { issuer, docNumber, signer, recipients, attachmentNote, annotation, cc, printer };
  const date = style === 'halvorn' ? formatHalvornWrittenAt(official.writtenAt) : formatWrittenAt(official.writtenAt);
  return {
    ...attachment,
    ...shownAsWritten,
    marks: [official.copies, secrecyLine(official), official.urgency].filter(Boolean),
    signerLabel: tr('odocSigner'),
    attachmentLabel: tr('odocAttachPrefix'),
    sign: [official.issuerSign, date].filter(Boolean),
    ccLabel: tr('odocCcPrefix'),
    printedAt: formatWrittenAt(official.printedAt),
    footline: style === 'halvorn' && hasOfficialHeader(official),
  };
}
