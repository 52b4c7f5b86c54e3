/*
 * Takes the bytes of base64 pictures out of a board's JSON payload and hands them back as
 * attachments. Each such record in `drawing.files` is rewritten to name its attachment, and the
 * body is then joined again around the changed payload.
 */
import { asRecord, asText, isRecord, type JsonObject } from '../../json.ts';
import { present } from '../model/fields.ts';
import { DRAW_EXT, parseDataUrl } from '../model/pictures.ts';
import { indexBody } from '../marker.ts';
import { joinBody, payloadOf } from './body.ts';

export interface PictureAttachment {
  name: string;
  mime: string;
  base64: string;
}

/** Moves pasted pictures out of a body, so that no stored revision carries their bytes. Other bodies pass unchanged. */
export function extractDrawingFiles(body: string, entryId = ''): { body: string; files: PictureAttachment[] } {
  const payload = asRecord(payloadOf(body));
  const drawing = asRecord(payload.drawing);
  const files: PictureAttachment[] = [];

  function withoutBytes(fileId: string, record: JsonObject): JsonObject | null {
    const { dataURL, ...rest } = record;
    const address = typeof dataURL === 'string' ? dataURL : '';
    const picture = parseDataUrl(address);
    // Null leaves the record as it is. An address that cannot be parsed is dropped only when an
    // asset already stands in for it.
    if (!picture) return address && record.asset ? rest : null;

    const mime = picture.mime || asText(record.mimeType) || 'image/png';
    // The id "f 1" with image/png gives "drawing-f_1.png". `hasOwn` keeps a type such as
    // "constructor" from matching an inherited property.
    const name = `drawing-${fileId.replace(/[^\w-]/g, '_')}.${Object.hasOwn(DRAW_EXT, mime) ? DRAW_EXT[mime] : 'bin'}`;
    files.push({ name, mime, base64: picture.base64 });
    return present({ ...rest, mimeType: mime, asset: name, entry: entryId || record.entry });
  }

  const changed = Object.entries(asRecord(drawing.files)).flatMap(([fileId, record]) => {
    const stored = isRecord(record) && withoutBytes(fileId, record);
    return stored ? [[fileId, stored] as const] : [];
  });
  if (changed.length === 0) return { body, files };
  const moved = { ...drawing, files: { ...asRecord(drawing.files), ...Object.fromEntries(changed) } };
  // The searchable part is reused, as the projection holds no picture data.
  return { body: joinBody(indexBody(body), { ...payload, drawing: moved }), files };
}
