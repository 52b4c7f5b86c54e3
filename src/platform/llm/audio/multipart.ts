import { randomBytes } from 'node:crypto';

export interface MultipartFile {
  field?: string;
  filename?: string;
  mimeType?: string;
  data: Uint8Array;
}

/** As browsers escape names in form uploads; it keeps a name from ending its header. */
const escapeHeader = (text: string) => text.replaceAll(/["\r\n]/g, encodeURIComponent);

/** A `multipart/form-data` body of the non-empty text fields, in order, followed by one file. */
export function buildMultipart(
  fields: Record<string, string | undefined>,
  { field = 'file', filename, mimeType, data }: MultipartFile,
): { body: Buffer<ArrayBuffer>; contentType: string } {
  const boundary = `----ostrel${Date.now().toString(36)}${randomBytes(8).readBigUInt64BE().toString(36)}`;
  const opening = (name: string) => `--${boundary}\r\nContent-Disposition: form-data; name="${escapeHeader(name)}"`;
  const head = [
    ...Object.entries(fields).flatMap(([name, value]) => (value ? `${opening(name)}\r\n\r\n${value}\r\n` : [])),
    `${opening(field)}; filename="${escapeHeader(filename || 'audio')}"\r\n`,
    `Content-Type: ${mimeType?.replaceAll(/[\r\n]/g, '') || 'application/octet-stream'}\r\n\r\n`,
  ];
  return {
    body: Buffer.concat([Buffer.from(head.join('')), data, Buffer.from(`\r\n--${boundary}--\r\n`)]),
    contentType: `multipart/form-data; boundary=${boundary}`,
  };
}
