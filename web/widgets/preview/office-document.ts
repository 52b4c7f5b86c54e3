import { shallowReactive, shallowRef, watch } from 'vue';
import { askAboutChange } from '../changed-file.ts';
import { fetchServer, responseError } from '../failed-response.ts';
import type { PreviewHost, PreviewProps } from './preview-types.ts';

type DocumentBytes = ArrayBuffer | Uint8Array | Blob;

/** The operations of the office pack's editor element. */
interface OfficeEditor {
  /** False when the document was not saved. */
  save?(): Promise<boolean | undefined>;
  /** An edit is not committed yet, such as text being typed into a cell. */
  pending?(): boolean;
  discard?(): void;
  snapshot?(): Promise<Blob | null | undefined>;
  jumpTo?(id: string): boolean;
}

interface OfficeFile {
  src(): string;
  host(): PreviewHost;
  onSaved(size: number): void;
  /** Shows the file as it is now. */
  reload(): Promise<void>;
}

/** The office document in a preview: its bytes, whether it is being edited, and writing it back. */
export function createOfficeDocument(props: PreviewProps, file: OfficeFile) {
  const closed = {
    bytes: undefined as DocumentBytes | undefined,
    draft: false,
    edit: false,
    dirty: false,
    saved: false,
  };
  const office = shallowReactive({ ...closed });
  const editor = shallowRef<OfficeEditor>();
  /** What the file holds since the last save. The running editor must not get it: new bytes restart it. */
  let written: Blob | undefined;
  /** Tells what the file held when it was last read or written here from what others write. */
  let version = '';

  function hold(document: Partial<typeof closed>) {
    written = undefined;
    Object.assign(office, closed, document);
  }

  /** Changing the mode mounts a fresh editor, which has to start from the last save. */
  function setEditing(edit: boolean) {
    if (edit === office.edit) return;
    if (written) Object.assign(office, { bytes: written, draft: false });
    office.edit = edit;
  }

  /** False when the file has another's changes, which the user would rather keep. */
  async function save(blob: Blob): Promise<boolean> {
    if (props.readonly) throw new Error('read-only');
    const { bytes } = office;
    const put = (headers?: HeadersInit) => fetchServer(file.src(), { method: 'PUT', body: blob, headers });
    let response = await put(version ? { 'If-Match': version } : undefined);
    const { choose, lang } = file.host();
    if (response.status === 412 && choose) {
      const choice = await askAboutChange(choose, props.path ?? '', typeof lang === 'function' ? lang() : (lang ?? ''));
      if (choice === 'load' && office.bytes === bytes) {
        await file.reload();
        // The edits are settled, and so are their drafts.
        office.saved = !!office.bytes;
      }
      if (choice !== 'overwrite') return false;
      response = await put();
    }
    if (!response.ok) throw await responseError(response);
    if (office.bytes !== bytes) return true;
    version = response.headers.get('ETag') ?? '';
    written = blob;
    office.saved = true;
    file.onSaved(blob.size);
    return true;
  }

  /** Shows what another has written, such as the agent, unless there are edits, whose save will ask. */
  async function followFile(): Promise<void> {
    const [{ bytes }, known] = [office, version];
    const isUnedited = () => office.bytes === bytes && version === known && !isOfficeDirty();
    if (!bytes || !known || !isUnedited()) return;
    const response = await fetchServer(file.src(), { method: 'HEAD' });
    if (response.ok && response.headers.get('ETag') !== known && isUnedited()) await file.reload();
  }

  /** The editor's own word. Only the editor knows whether something was typed while a save was on its way. */
  function setDirty(dirty: boolean) {
    office.dirty = dirty;
    if (dirty) office.saved = false;
  }

  const isOfficeDirty = () => office.edit && (office.dirty || editor.value?.pending?.() === true);

  /** True when nothing is left to save. */
  async function saveOfficeEdits() {
    if (!isOfficeDirty()) return true;
    return (await editor.value?.save?.()) !== false && !isOfficeDirty();
  }

  function discardOfficeEdits() {
    editor.value?.discard?.();
    Object.assign(office, { dirty: false, saved: false });
  }

  async function snapshotOffice() {
    try {
      return (await editor.value?.snapshot?.()) ?? null;
    } catch {
      // The host then writes no draft, and the edits stay in the editor.
      return null;
    }
  }

  /** An editor that cannot take snapshots does not pretend to restore one. */
  function openOfficeDraft(bytes: DocumentBytes) {
    if (props.readonly || !props.path || !editor.value?.snapshot) return false;
    hold({ bytes, draft: true, edit: true, dirty: true });
    return true;
  }

  /** Switching off drops unsaved edits; hosts ask the user first. */
  function editOffice(on: boolean) {
    if (!on) discardOfficeEdits();
    if (!on || !props.readonly) setEditing(on);
  }

  watch(
    () => props.readonly,
    (readonly) => {
      if (office.bytes) editOffice(!readonly);
    },
  );

  return {
    office,
    editor,
    show(bytes: ArrayBuffer, shown: string) {
      version = shown;
      hold({ bytes, edit: !props.readonly });
    },
    close: () => hold({}),
    save,
    setDirty,
    operations: {
      editOffice,
      isOfficeDirty,
      saveOfficeEdits,
      discardOfficeEdits,
      snapshotOffice,
      openOfficeDraft,
      followFile,
      jumpTo: (id: string) => editor.value?.jumpTo?.(id) ?? false,
    },
  };
}
