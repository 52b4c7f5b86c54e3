import { asRecord } from '../../../common/json.ts';
import type { IndexJob } from '../jobs/queue.ts';
import type { Extension, ExtensionContext, ExtensionName } from '../kernel-api.ts';
import type { KernelParts, Operations } from './operations.ts';
import type { KernelSetup } from './setup.ts';

type AnyOperation = (...args: unknown[]) => unknown;
type Named<All> = {
  readonly [Name in keyof All]: All[Name] extends (...args: never[]) => unknown ? true : Named<All[Name]>;
};

/** What can be done with a base. The kernel, the tool and the service with its client all take it from this table. */
const OPERATIONS = {
  addEntry: true,
  updateEntry: true,
  removeEntry: true,
  moveEntry: true,
  getEntry: true,
  listEntries: true,
  tree: { get: true, ancestors: true, setOrder: true },
  tags: { list: true, upsert: true, rename: true, remove: true },
  history: { list: true, get: true, label: true, restore: true },
  trash: { list: true, restore: true, purge: true },
  search: true,
  related: true,
  reindex: true,
  cancelRelated: true,
  stats: true,
  queryStats: true,
  hotQueries: true,
  noteAssetWritten: true,
} as const satisfies Named<Operations['onBases']>;

type Asked<All> = {
  [Name in keyof All]: All[Name] extends (...args: infer Args) => infer Result
    ? (...args: Args) => Promise<Awaited<Result>>
    : Asked<All[Name]>;
};

export type KernelOperations = Asked<Operations['onBases']>;

/**
 * The operations for those who cannot call them directly, because their code is not loaded or runs in another process.
 * `ask` is given a name such as "search" or "tags.list".
 */
export function operationsAskedBy(ask: (name: string, args: unknown[]) => Promise<unknown>): KernelOperations {
  const standIns = (table: object, prefix = ''): object =>
    Object.fromEntries(
      Object.entries(table).map(([name, entry]: [string, object | true]) => [
        name,
        entry === true ? (...args: unknown[]) => ask(prefix + name, args) : standIns(entry, `${prefix}${name}.`),
      ]),
    );
  // The table has exactly these names, or it would not compile.
  return standIns(OPERATIONS) as KernelOperations;
}

/** The function that goes by such a name among the members of `owner`. */
export function operationNamed(owner: object, name: string): AnyOperation | undefined {
  const member = (part: unknown, key: string) => (Object.hasOwn(Object(part), key) ? asRecord(part)[key] : undefined);
  const found = name.split('.').reduce<unknown>(member, owner);
  return typeof found === 'function' ? (found as AnyOperation) : undefined;
}

/** Stands for the operations, whose code is loaded by the first call of any. */
export function lazyOperations(setup: KernelSetup, parts: KernelParts) {
  let loading: Promise<Operations> | undefined;
  let loaded: Operations | undefined;

  async function use<T>(work: (all: Operations) => T | Promise<T>): Promise<T> {
    loading ??= import('./operations.ts').then(({ createOperations }) => createOperations(setup, parts));
    loaded ??= await loading;
    return work(loaded);
  }

  const extension =
    (name: ExtensionName): Extension =>
    (...call) =>
      use((all) => all.extension(name)(...call));

  return {
    operations: operationsAskedBy((name, args) => use((all) => operationNamed(all.onBases, name)?.(...args))),

    /** These hand out live objects, and so serve only programs in the kernel's own process. */
    connectorsFor: (kb: string, ctx?: ExtensionContext) => use((all) => all.connectorsFor(kb, ctx)),
    external: (kb: string) => use((all) => all.external(kb)),

    /** For the kernel itself. */
    internal: {
      processIndexJob: (job: IndexJob) => use((all) => all.processIndexJob(job)),
      processIndexBatch: (jobs: [IndexJob, ...IndexJob[]]) => use((all) => all.processIndexBatch(jobs)),
      flushEmbeddingsNow: (kb: string) => use((all) => all.flushEmbeddingsNow(kb)),
      forgetExternal: (kb: string) => loaded?.forgetExternal(kb),
      extensions: {
        ingest: extension('ingest'),
        sync: extension('sync'),
        enrich: extension('enrich'),
        batch: extension('batch'),
      },
    },
  };
}
