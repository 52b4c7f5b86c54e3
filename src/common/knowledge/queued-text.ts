// The body of an entry whose text is still being extracted: `knowledge.ingestQueued` in either language.
export const QUEUED_BODY_EN = 'Queued for extraction and indexing. Original file is stored as an attachment.';
export const QUEUED_BODY_ZH = '已加入队列，正在抽取与建立索引。原件已作为附件保存。';
export const QUEUED_BODY_TEXTS: readonly string[] = [QUEUED_BODY_EN, QUEUED_BODY_ZH];

/** Recognised text may replace only a body that is empty or still queued. */
export function isOcrEligibleBody(body: string | undefined): boolean {
  const text = body?.trim() ?? '';
  return text === '' || QUEUED_BODY_TEXTS.includes(text);
}
