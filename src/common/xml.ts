const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };
const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

/** Safe as character data and inside double quotes. Characters that XML cannot hold are dropped. */
export function escapeXml(text: string): string {
  return text.replace(/[&<>"\0-\x08\v\f\x0e-\x1f\ufffe\uffff]/g, (char) => ESCAPES[char] ?? '');
}

/** A reference that names no character stays as it is. */
export function decodeXml(text: string): string {
  return text.replace(
    /&(?:(amp|lt|gt|quot|apos)|#(\d{1,7}|x[\da-fA-F]{1,6}));/g,
    (reference, name?: string, digits?: string) => {
      if (name) return ENTITIES[name] ?? reference;
      const code = Number(`0${digits}`);
      return code <= 0x10ffff ? String.fromCodePoint(code) : reference;
    },
  );
}
