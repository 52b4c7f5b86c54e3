import { reactive } from 'vue';
import { asText } from '../../../src/common/json.ts';
import type { KbSummary } from '../../../src/common/knowledge/base.ts';
import type { Visibility } from '../../../src/common/knowledge/entry.ts';
import { normalizePreviewStyle, type PreviewStyle } from '../../../src/common/knowledge/official-doc.ts';
import { normalizeSourceDir } from '../browsing/rules/files.ts';
import { createQueue } from '../data/queue.ts';

/** What the settings of a base change. An empty `dir` gives up the folder that the base is kept in step with. */
export interface KbPatch {
  title?: string;
  description?: string;
  visibility?: Visibility;
  previewStyle?: PreviewStyle;
  officialIssuer?: string;
  dir?: string;
  glob?: string;
}

const ALL_FILES = '**/*';

const fieldsOf = ({ title, description, visibility, previewStyle, officialIssuer, source }: KbSummary) => ({
  title,
  description,
  visibility,
  previewStyle: normalizePreviewStyle(previewStyle),
  officialIssuer,
  sourceDir: asText(source?.dir),
  sourceGlob: asText(source?.glob),
});

/**
 * The settings of one base as they are typed. Each is stored when its field is left, one after another, and only when it
 * has changed. `save` answers with the base as it was stored, or with nothing after a failure.
 */
export function createBaseForm(first: KbSummary, save: (patch: KbPatch) => Promise<KbSummary | undefined>) {
  let base = first;
  const kbForm = reactive(fieldsOf(first));
  const enqueue = createQueue();

  /** Takes in the base as it was stored. Fields that were not touched follow it. */
  function take(next: KbSummary): void {
    const [before, after] = [fieldsOf(base), fieldsOf(next)];
    const isUntouched = (key: string) => kbForm[key as keyof typeof after] === before[key as keyof typeof after];
    Object.assign(kbForm, Object.fromEntries(Object.entries(after).filter(([key]) => isUntouched(key))));
    base = next;
  }

  /** `change` is asked in its turn, when what came before has been stored. */
  const store = (change: () => KbPatch | null) =>
    enqueue(async () => {
      const patch = change();
      const stored = patch && (await save(patch));
      if (stored) take(stored);
      return stored !== undefined;
    });

  /** A choice that could not be stored goes back: it must not look as if it held. */
  async function choose<Key extends 'visibility' | 'previewStyle'>(
    key: Key,
    value: (typeof kbForm)[Key],
  ): Promise<void> {
    kbForm[key] = value;
    const isStored = await store(() => ({ [key]: value }));
    if (!isStored && kbForm[key] === value) kbForm[key] = fieldsOf(base)[key];
  }

  const saveKbIdentity = () =>
    store(() => {
      kbForm.title = kbForm.title.trim() || base.title || base.id;
      const { title, description } = kbForm;
      return title === base.title && description === base.description ? null : { title, description };
    });

  const saveKbIssuer = () =>
    store(() => {
      const officialIssuer = kbForm.officialIssuer.trim();
      return officialIssuer === base.officialIssuer ? null : { officialIssuer };
    });

  const saveKbSource = () =>
    store(() => {
      const { sourceDir, sourceGlob } = fieldsOf(base);
      const dir = normalizeSourceDir(kbForm.sourceDir.trim());
      if (!dir) return sourceDir ? { dir } : null;
      const glob = kbForm.sourceGlob.trim() || ALL_FILES;
      Object.assign(kbForm, { sourceDir: dir, sourceGlob: glob });
      return dir === sourceDir && glob === (sourceGlob || ALL_FILES) ? null : { dir, glob };
    });

  return {
    kbForm,
    take,
    saveKbIdentity,
    saveKbIssuer,
    saveKbSource,

    setKbVisibility: (visibility: Visibility) => choose('visibility', visibility),
    setKbPreviewStyle: (previewStyle: PreviewStyle) => choose('previewStyle', previewStyle),

    /** An empty folder unbinds the base. */
    bindSource(dir: string): Promise<unknown> {
      kbForm.sourceDir = dir;
      return saveKbSource();
    },

    /** For a form that goes away while somebody is still typing. */
    saveAll: () => Promise.all([saveKbIdentity(), saveKbIssuer(), saveKbSource()]),
  };
}
