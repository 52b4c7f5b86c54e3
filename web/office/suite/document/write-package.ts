import { officeCrypto } from '../crypto/office-crypto.ts';
import type { PackageOutput } from '../package/writer.ts';
import { write } from '../package/zip.ts';

/** The finished file of a save, locked when the document has a password. */
export async function packageBlob({ files }: PackageOutput, mime: string, password?: string | null): Promise<Blob> {
  const archive = await write(files, mime);
  if (!password) return archive;
  const locked = await officeCrypto.encrypt(new Uint8Array(await archive.arrayBuffer()), password);
  return new Blob([locked], { type: mime });
}
