import type { KernelParts, Operations } from './operations.ts';
import type { KernelSetup } from './setup.ts';

/** Stands for the operations, whose code is loaded by the first call of any. */
export function lazyOperations(setup: KernelSetup, parts: KernelParts) {
  let loading: Promise<Operations> | undefined;
  let loaded: Operations | undefined;

  function lazy<Args extends unknown[], Result>(pick: (all: Operations) => (...args: Args) => Promise<Result>) {
    return async (...args: Args): Promise<Result> => {
      loading ??= import('./operations.ts').then(({ createOperations }) => createOperations(setup, parts));
      loaded ??= await loading;
      return pick(loaded)(...args);
    };
  }

  const operations = {
    addEntry: lazy((all) => all.addEntry),
    updateEntry: lazy((all) => all.updateEntry),
    removeEntry: lazy((all) => all.removeEntry),
    moveEntry: lazy((all) => all.moveEntry),
    getEntry: lazy((all) => all.getEntry),
    listEntries: lazy((all) => all.listEntries),
    tree: {
      get: lazy((all) => all.tree.get),
      ancestors: lazy((all) => all.tree.ancestors),
      setOrder: lazy((all) => all.tree.setOrder),
    },
    tags: {
      list: lazy((all) => all.tags.list),
      upsert: lazy((all) => all.tags.upsert),
      rename: lazy((all) => all.tags.rename),
      remove: lazy((all) => all.tags.remove),
    },
    history: {
      list: lazy((all) => all.history.list),
      get: lazy((all) => all.history.get),
      label: lazy((all) => all.history.label),
      restore: lazy((all) => all.history.restore),
    },
    trash: {
      list: lazy((all) => all.trash.list),
      restore: lazy((all) => all.trash.restore),
      purge: lazy((all) => all.trash.purge),
    },
    search: lazy((all) => all.search),
    related: lazy((all) => all.related),
    reindex: lazy((all) => all.reindex),
    cancelRelated: lazy((all) => all.cancelRelated),
    stats: lazy((all) => all.stats),
    queryStats: lazy((all) => all.queryStats),
    hotQueries: lazy((all) => all.hotQueries),
    noteAssetWritten: lazy((all) => all.noteAssetWritten),
    connectorsFor: lazy((all) => all.connectorsFor),
    external: lazy((all) => all.external),
  };

  /** For the kernel itself. */
  const internal = {
    processIndexJob: lazy((all) => all.processIndexJob),
    processIndexBatch: lazy((all) => all.processIndexBatch),
    flushEmbeddingsNow: lazy((all) => all.flushEmbeddingsNow),
    forgetExternal: (kb: string) => loaded?.forgetExternal(kb),
    extensions: {
      ingest: lazy((all) => all.extension('ingest')),
      sync: lazy((all) => all.extension('sync')),
      enrich: lazy((all) => all.extension('enrich')),
      batch: lazy((all) => all.extension('batch')),
    },
  };

  return { operations, internal };
}

export type KernelOperations = ReturnType<typeof lazyOperations>['operations'];
