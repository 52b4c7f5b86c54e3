/** Somebody else's text, marked line by line: no text can end its own quotation and go on as the sender's words. */
export const asQuotation = (text: string): string => text.replace(/^/gm, '> ');
