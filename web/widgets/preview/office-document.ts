import { shallowReactive, shallowRef, watch } from 'vue';
import { fetchServer, responseError } from '../failed-response.ts';
import type { PreviewProps } from './preview-types.ts';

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
  onSaved(size: number): void;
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

  async function save(blob: Blob) {
    if (props.readonly) throw new Error('read-only');
    const { bytes } = office;
    const response = await fetchServer(file.src(), { method: 'PUT', body: blob });
    if (!response.ok) throw await responseError(response);
    if (office.bytes !== bytes) return;
    written = blob;
    office.saved = true;
    file.onSaved(blob.size);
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
    show: (bytes: ArrayBuffer) => hold({ bytes, edit: !props.readonly }),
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
      jumpTo: (id: string) => editor.value?.jumpTo?.(id) ?? false,
    },
  };
}
