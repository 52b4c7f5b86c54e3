import { escapeHtml } from '../../../src/common/escape-html.ts';
import type { Layout } from './look.ts';

/** What stands around a document's text on paper: the letterhead of an official document, a journal's abstract. */
export interface PageMeta {
  /** The lines at the top left of the first page: copy number, secrecy, urgency. */
  marks?: readonly string[];
  issuer?: string;
  docNumber?: string;
  signer?: string;
  signerLabel?: string;
  recipients?: string;
  abstract?: string;
  abstractLabel?: string;
  keywords?: string;
  keywordsLabel?: string;
  attachmentNote?: string;
  attachmentLabel?: string;
  /** The signing authority and the date. */
  sign?: readonly string[];
  /** Whether a red rule closes the foot. */
  footline?: boolean;
  annotation?: string;
  cc?: string;
  ccLabel?: string;
  printer?: string;
  printedAt?: string;
  attachPage?: boolean;
  attachPageLabel?: string;
}

/** HTML for the boxes before and after the body; a piece without content is the empty text. */
export interface PageChrome {
  head: string;
  lead: string;
  foot: string;
  extra: string;
}

export function pageChrome(meta: PageMeta | null | undefined, contentTheme: Layout): PageChrome {
  if (!meta || typeof meta !== 'object' || contentTheme === 'note') return { head: '', lead: '', foot: '', extra: '' };
  const lead = journalLead(meta);
  if (contentTheme === 'journal') return { head: '', lead, foot: '', extra: '' };
  return {
    head: letterhead(meta),
    lead: (meta.recipients ? block('odoc-to', `${text(meta.recipients)}：`) : '') + lead,
    foot: letterFoot(meta),
    extra: meta.attachPage === true ? block('odoc-type', block('odoc-attach-page', text(meta.attachPageLabel))) : '',
  };
}

function letterhead({ marks, issuer, docNumber, signer, signerLabel }: PageMeta): string {
  const lines = listed(marks).map((mark) => block('odoc-hei', text(mark)));
  const signed = signer && inline('odoc-signer', text(signerLabel) + inline('name', text(signer)));
  return [
    lines.length > 0 && block('odoc-marks', lines.join('')),
    issuer && block('odoc-issuer', text(issuer)) + block('odoc-redline'),
    (docNumber || signed) &&
      block(signed ? 'odoc-num split' : 'odoc-num', inline('odoc-docno', text(docNumber)) + (signed || '')),
  ]
    .filter(Boolean)
    .join('');
}

function journalLead({ abstract, abstractLabel, keywords, keywordsLabel }: PageMeta): string {
  const labelled = (label: string | undefined, value: string) => inline('jdoc-lab', text(label)) + text(value);
  const parts = [
    abstract && block('jdoc-abs', labelled(abstractLabel, abstract)),
    keywords && block('jdoc-kw', labelled(keywordsLabel, keywords)),
  ].filter(Boolean);
  return parts.length > 0 ? parts.join('') + block('jdoc-rule') : '';
}

function letterFoot(meta: PageMeta): string {
  const signs = listed(meta.sign).map((line) => `<div>${text(line)}</div>`);
  const copies = meta.cc && block('odoc-cc', text(meta.ccLabel) + text(meta.cc));
  const printed =
    (meta.printer || meta.printedAt) &&
    block('odoc-print', `<span>${text(meta.printer)}</span><span>${text(meta.printedAt)}</span>`);
  return [
    meta.attachmentNote && block('odoc-attach', text(meta.attachmentLabel) + text(meta.attachmentNote)),
    signs.length > 0 && block('odoc-sign', block('odoc-sign-box', signs.join(''))),
    meta.footline === true && block('odoc-footline'),
    meta.annotation && block('odoc-note', `（${text(meta.annotation)}）`),
    (copies || printed) && block('odoc-end', (copies || '') + (printed || '')),
  ]
    .filter(Boolean)
    .join('');
}

function listed(lines: unknown): string[] {
  return Array.isArray(lines) ? lines.map((line) => String(line ?? '').trim()).filter(Boolean) : [];
}

const text = (value?: string): string => escapeHtml(value ?? '');
const block = (className: string, html = ''): string => `<div class="${className}">${html}</div>`;
const inline = (className: string, html: string): string => `<span class="${className}">${html}</span>`;
