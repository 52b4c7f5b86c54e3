// The text of a notice: a summary, and detail lines that begin with "- ".

const isDetail = (line: string) => line.startsWith('- ');

/** Whether the text is one of the raw messages with which a request fails for want of a connection. */
export function isTransportDisconnectNotice(raw: string): boolean {
  return /^(?:not connected|disconnected)$/i.test(raw.trim());
}

/** Puts a friendly sentence in place of a bare time-out or a lost connection. A text with details stays as it is. */
export function noticeText(raw: string | null | undefined, timeoutCopy = '', disconnectCopy = ''): string {
  const text = raw ?? '';
  if (text.includes('\n- ')) return text;
  if (/timeout/i.test(text)) return timeoutCopy || text;
  return (isTransportDisconnectNotice(text) && disconnectCopy) || text;
}

/** An error begins with a sign for the terminal; on the page an icon stands there. */
export function withoutSign(text: string): string {
  return text.replace(/^\p{Extended_Pictographic}\uFE0F? */u, '');
}

export function splitNoticeText(text: string | null | undefined) {
  const lines = (text ?? '').split('\n');
  const details = lines.filter(isDetail).join('\n');
  return { summary: lines.filter((line) => !isDetail(line)).join('\n'), details, hasDetails: details !== '' };
}

/** What the user sees of a notice. */
export function noticeVisibleText(text: string, detailOpen = false): string {
  const { summary, details, hasDetails } = splitNoticeText(text);
  return detailOpen && hasDetails ? `${summary}\n${details}` : summary;
}

/** The text cut into plain stretches and web addresses. */
export function linkifySummary(text: string): { text: string; href?: string }[] {
  return text
    .split(/(https?:\/\/[^\s<>"']+)/)
    .map((piece, index) => (index % 2 ? { text: piece, href: piece } : { text: piece }))
    .filter((part) => part.text);
}
