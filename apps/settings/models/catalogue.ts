import { inject, type InjectionKey, ref, shallowRef } from 'vue';
import type { ProviderConfig } from '../../../src/common/config.ts';
import { isRecord } from '../../../src/common/json.ts';
import { refreshModels } from '../../../web/app-kit/refresh-models.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { Text } from '../texts/texts.ts';

const TEST_TIMEOUT_MS = 35_000;

export interface ModelEntry {
  id: string;
  input: string[];
  output: string[];
  contextLength?: number;
}

type Test = { status: 'running' } | { status: 'ok'; ms: number } | { status: 'fail'; error: string };

/** The models of all providers, as the server has listed them, and how their tests went. */
export type Catalogue = ReturnType<typeof createCatalogue>;
export const CATALOGUE: InjectionKey<Catalogue> = Symbol('catalogue');

const texts = (list: unknown) => (Array.isArray(list) ? list.map(String) : []);

function entryOf(entry: unknown): ModelEntry[] {
  if (typeof entry === 'string') return [{ id: entry, input: [], output: [] }];
  if (!isRecord(entry) || typeof entry.id !== 'string' || !entry.id) return [];
  const { id, contextLength } = entry;
  return [{ id, input: texts(entry.input), output: texts(entry.output), contextLength: Number(contextLength) || 0 }];
}

/** Everything but text, as "in:image  out:audio". */
export function modalityTag({ input, output }: ModelEntry): string {
  const others = (prefix: string, list: string[]) => {
    const kinds = list.filter((kind) => kind !== 'text');
    return kinds.length > 0 ? [`${prefix}:${kinds.join('/')}`] : [];
  };
  return [...others('in', input), ...others('out', output)].join('  ');
}

/** A test sends one sentence, so the model has to take text and give it. */
export const canBeTested = ({ input, output }: ModelEntry): boolean =>
  [input, output].every((kinds) => kinds.length === 0 || kinds.includes('text'));

export const fullId = (provider: string, id: string) => (id.startsWith(`${provider}/`) ? id : `${provider}/${id}`);

export function createCatalogue(shell: Shell, t: Text) {
  const { request } = shell;
  const providers = shallowRef<Readonly<Record<string, unknown>>>({});
  const tests = ref<Record<string, Test>>({});
  const refreshing = ref(false);

  async function load(): Promise<void> {
    const answer = await request('model_catalog', {}).catch(() => null);
    providers.value = isRecord(answer?.providers) ? answer.providers : {};
  }

  function entries(provider: string, definition?: ProviderConfig): ModelEntry[] {
    const listed = providers.value[provider];
    const list = isRecord(listed) ? listed.models : listed;
    const known = Array.isArray(list) ? list.flatMap(entryOf) : [];
    return known.length > 0 ? known : (definition?.models ?? []).flatMap(entryOf);
  }

  return {
    tests,
    refreshing,
    load,
    entries,
    names: () => Object.keys(providers.value),

    async refresh(): Promise<void> {
      if (refreshing.value) return;
      refreshing.value = true;
      await refreshModels(shell);
      await load();
      refreshing.value = false;
    },

    async test(id: string): Promise<void> {
      const model = id.trim();
      if (!model || tests.value[model]?.status === 'running') return;
      tests.value[model] = { status: 'running' };
      try {
        const answer = await request('model_test', { model }, { timeoutMs: TEST_TIMEOUT_MS });
        tests.value[model] = answer.ok
          ? { status: 'ok', ms: answer.ms }
          : { status: 'fail', error: answer.error || t('testFail') };
      } catch (error) {
        tests.value[model] = { status: 'fail', error: error instanceof Error ? error.message : t('testFail') };
      }
    },
  };
}

export function useCatalogue(): Catalogue {
  const catalogue = inject(CATALOGUE);
  if (!catalogue) throw new Error('The component is outside the settings window');
  return catalogue;
}
