import { codedError, hasErrorCode } from '../../src/common/errors.ts';
import { MIB } from '../../src/common/human-size.ts';
import type { Os } from '../shell/api/app-api.ts';
import { askAboutChange } from '../widgets/changed-file.ts';
import { fetchServer, responseError } from '../widgets/failed-response.ts';
import { decodeText, encodeText, type TextForm } from './text-form.ts';

const FILE_CHANGED = 'FILE_CHANGED';

/** A browser reads a text that is longer than it can hold as an empty one, and a save would then empty the file. */
const MAX_BYTES = 200 * MIB;
const TOO_LARGE = { en: 'The file is too large to edit', 'zh-CN': '文件太大，无法编辑' };

type FileShell = Pick<Os, 'fileUrl' | 'choose' | 'lang'>;

/** "load" is the user's wish to have the file's newer text instead; "kept" leaves both as they are. */
export type SaveOutcome = 'saved' | 'load' | 'kept';

export interface TextFile {
  path(): string;
  /** The user has renamed or moved the file. */
  moveTo(path: string): void;
  read(): Promise<string>;
  form(): TextForm | null;
  /** False when the file is in another encoding than UTF-8. */
  writable(): boolean;
  /** The text that the file had when it was last read or written here. */
  known(): string;
  /** Writes the whole text. Saves run one after the other. */
  save(text: string): Promise<SaveOutcome>;
  /** The file's text, if it is no longer the known one, and if the text here is still unedited when it has come. */
  newer(isUnedited: () => boolean): Promise<string | undefined>;
}

/**
 * A text file that is being edited: what is written keeps its form, and never somebody else's change unasked. A new file
 * can take on the form of another.
 */
export function createTextFile(os: FileShell, given: string, like?: TextFile): TextFile {
  let path = given;
  let form: TextForm | null = like?.form() ?? { bom: false, newline: '\n' };
  /** Tells the content that we know from any later one. Empty for a file that we have not read. */
  let version = '';
  let known = '';
  let writing: Promise<unknown> = Promise.resolve();

  const tooLarge = () => new Error(TOO_LARGE[os.lang.startsWith('zh') ? 'zh-CN' : 'en']);

  async function fetchContent() {
    const response = await fetchServer(os.fileUrl(path));
    if (!response.ok) throw await responseError(response, response.statusText);
    if (Number(response.headers.get('Content-Length')) > MAX_BYTES) {
      await response.body?.cancel();
      throw tooLarge();
    }
    const bytes = new Uint8Array(await response.arrayBuffer());
    // What comes compressed tells its size only when it is there.
    if (bytes.length > MAX_BYTES) throw tooLarge();
    const decoded = decodeText(bytes);
    return { ...decoded, version: response.headers.get('ETag') ?? '' };
  }

  function adopt(content: Awaited<ReturnType<typeof fetchContent>>): string {
    ({ version, form, text: known } = content);
    return known;
  }

  async function write(text: string, expected: string): Promise<void> {
    if (!form) throw new Error('The file is not in UTF-8');
    const headers = { 'Content-Type': 'text/plain;charset=utf-8', ...(expected && { 'If-Match': expected }) };
    const body = encodeText(text, form);
    const response = await fetchServer(os.fileUrl(path), { method: 'PUT', headers, body });
    if (response.status === 412) throw codedError(FILE_CHANGED, path);
    if (!response.ok) throw await responseError(response, response.statusText);
    version = response.headers.get('ETag') ?? '';
    known = text;
    if (form.mixed !== undefined) form = { ...form, mixed: body.slice(form.bom ? 1 : 0) };
  }

  async function saveNow(text: string): Promise<SaveOutcome> {
    try {
      await write(text, version);
      return 'saved';
    } catch (error) {
      if (!hasErrorCode(error, FILE_CHANGED)) throw error;
    }
    const choice = await askAboutChange(os.choose, path, os.lang);
    if (choice === 'load') return 'load';
    if (choice !== 'overwrite') return 'kept';
    await write(text, '');
    return 'saved';
  }

  return {
    path: () => path,
    moveTo: (to) => void (path = to),
    read: async () => adopt(await fetchContent()),
    form: () => form,
    writable: () => form !== null,
    known: () => known,

    save(text: string): Promise<SaveOutcome> {
      const saved = writing.then(() => saveNow(text));
      // The next save does not depend on how this one ends, of which the caller hears.
      writing = saved.catch(() => {});
      return saved;
    },

    async newer(isUnedited: () => boolean): Promise<string | undefined> {
      await writing;
      const before = version;
      const response = await fetchServer(os.fileUrl(path), { method: 'HEAD' });
      if (!response.ok || response.headers.get('ETag') === before) return undefined;
      const content = await fetchContent();
      // An edit or a save came first, and the next save asks.
      return version === before && isUnedited() ? adopt(content) : undefined;
    },
  };
}
