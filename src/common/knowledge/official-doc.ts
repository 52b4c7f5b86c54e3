// The elements of a Chinese official document (GB/T 9704-2012), and the page styles that an entry is shown in.
import { asRecord, asTrimmed, isOneOf } from '../json.ts';

export const PREVIEW_STYLES = ['halvorn', 'official', 'journal', 'note'] as const;
export type PreviewStyle = (typeof PREVIEW_STYLES)[number];

/** The style of a base, which always has one. */
export function normalizePreviewStyle(value: unknown): PreviewStyle {
  return entryPreviewStyle(value) || 'halvorn';
}

/** The style of an entry; without one it follows its base. */
export function entryPreviewStyle(value: unknown): PreviewStyle | '' {
  return isOneOf(PREVIEW_STYLES, value) ? value : '';
}

/** The name under which each element is written into front matter. */
export const OFFICIAL_CN_KEYS = {
  copies: '份号',
  secrecy: '密级',
  secrecyTerm: '保密期限',
  urgency: '紧急程度',
  issuer: '发文机关标志',
  docNumber: '发文字号',
  signer: '签发人',
  recipients: '主送机关',
  attachmentNote: '附件说明',
  issuerSign: '发文机关署名',
  writtenAt: '成文日期',
  annotation: '附注',
  cc: '抄送机关',
  printer: '印发机关',
  printedAt: '印发日期',
} as const;

export type OfficialKey = keyof typeof OFFICIAL_CN_KEYS;
/** Every element, set or not, as a form or a printed page has them. */
export type OfficialForm = Record<OfficialKey, string>;
/** The elements that are set. */
export type OfficialDoc = Partial<OfficialForm>;

export const OFFICIAL_KEYS = Object.keys(OFFICIAL_CN_KEYS) as readonly OfficialKey[];
const HEAD_KEYS = OFFICIAL_KEYS.slice(0, OFFICIAL_KEYS.indexOf('signer') + 1);

const NAMES_READ: Partial<Record<OfficialKey, string[]>> = {
  issuer: ['issuer', '发文机关标志', '发文机关'],
  docNumber: ['docNumber', 'docNo', '发文字号'],
  recipients: ['recipients', '主送机关', '主送'],
  cc: ['cc', '抄送机关', '抄送'],
};
const ELEMENTS = OFFICIAL_KEYS.map((key) => ({ key, names: NAMES_READ[key] ?? [key, OFFICIAL_CN_KEYS[key]] }));

function firstText(record: Record<string, unknown>, names: string[]): string {
  for (const name of names) {
    if (!Object.hasOwn(record, name)) continue;
    const value = record[name];
    const text = Array.isArray(value) ? value.map(asTrimmed).filter(Boolean).join('、') : asTrimmed(value);
    if (text) return text;
  }
  return '';
}

/** Reads the elements under their English or Chinese names; those nested under `official` win. */
export function parseOfficialDoc(meta?: unknown): OfficialDoc {
  const top = asRecord(meta);
  const nested = asRecord(top.official);
  const official: OfficialDoc = {};
  for (const { key, names } of ELEMENTS) {
    let text = firstText(nested, names) || firstText(top, names);
    // A list under this name holds files; only a sentence is a note.
    if (key === 'attachmentNote') text ||= asTrimmed(top['附件']);
    if (text) official[key] = key === 'copies' ? formatCopies(text) : text;
  }
  return official;
}

export function officialToFrontmatter(official: OfficialDoc | undefined): Record<string, string> {
  const form = resolveOfficial(official);
  return Object.fromEntries(OFFICIAL_KEYS.filter((key) => form[key]).map((key) => [OFFICIAL_CN_KEYS[key], form[key]]));
}

export function emptyOfficial(): OfficialForm {
  return Object.fromEntries(OFFICIAL_KEYS.map((key) => [key, ''])) as OfficialForm;
}

/** The elements as they are printed; `issuerFallback` is the base's own issuing authority. */
export function resolveOfficial(official: OfficialDoc | undefined, issuerFallback = ''): OfficialForm {
  const form = emptyOfficial();
  for (const key of OFFICIAL_KEYS) form[key] = asTrimmed(official?.[key]);
  return { ...form, issuer: form.issuer || issuerFallback.trim(), copies: formatCopies(form.copies) };
}

export function officialEqual(a: OfficialDoc | undefined, b: OfficialDoc | undefined): boolean {
  return OFFICIAL_KEYS.every((key) => asTrimmed(a?.[key]) === asTrimmed(b?.[key]));
}

export function hasOfficialHeader(official: OfficialDoc | undefined): boolean {
  return HEAD_KEYS.some((key) => asTrimmed(official?.[key]) !== '');
}

/** A copy number has six digits. */
export function formatCopies(value: unknown): string {
  const text = asTrimmed(value);
  return /^\d+$/.test(text) ? text.padStart(6, '0') : text;
}

/** `2026-09-17` as `2026年9月17日`; any other text stays. */
export function formatWrittenAt(value: unknown): string {
  const text = asTrimmed(value);
  const date = /^(\d{4})[-/.](\d{1,2})[-/.](\d{1,2})/.exec(text);
  return date ? `${Number(date[1])}年${Number(date[2])}月${Number(date[3])}日` : text;
}

/** The house style keeps four character widths free after the date. */
export function formatHalvornWrittenAt(value: unknown): string {
  const date = formatWrittenAt(value);
  return date && date + '\u3000'.repeat(4);
}

export function secrecyLine(official: OfficialDoc | undefined): string {
  return [asTrimmed(official?.secrecy), asTrimmed(official?.secrecyTerm)].filter(Boolean).join('★');
}
