/*
 * Maps each official document field to the dictionary key of its label; `satisfies` makes a
 * missing or unknown field a type error, while `as const` keeps the values' literal types.
 */
import type { OfficialKey } from '../../../src/common/knowledge/official-doc.ts';
import type { TextKey } from '../texts/dictionary.ts';

export const OFFICIAL_LABELS = {
  copies: 'odocCopies',
  secrecy: 'odocSecrecy',
  secrecyTerm: 'odocSecrecyTerm',
  urgency: 'odocUrgency',
  issuer: 'odocIssuer',
  docNumber: 'odocDocNumber',
  signer: 'odocSigner',
  recipients: 'odocRecipients',
  attachmentNote: 'odocAttachmentNote',
  issuerSign: 'odocIssuerSign',
  writtenAt: 'odocWrittenAt',
  annotation: 'odocAnnotation',
  cc: 'odocCc',
  printer: 'odocPrinter',
  printedAt: 'odocPrintedAt',
} as const satisfies Record<OfficialKey, TextKey>;
