// What the rows of one chat view share: its services, its pins, and the actions that leave it.

import { type EmitFn, inject, type InjectionKey, provide } from 'vue';
import { fileNameOf } from '../../../src/common/ref-markers.ts';
import { copyText } from '../../widgets/clipboard.ts';
import { type Cite, citeTarget, enrichCite } from '../bubbles/citations.ts';
import { PLAIN_BUBBLES, provideBubbleServices } from '../bubbles/services.ts';
import type { AssistantItem, ChatItem, SubagentItem } from '../turn/items.ts';
import type { ChatViewEvents, ChatViewProps, ChatViewServices, FileAction, Hideable } from './contract.ts';
import { createPins } from './steps/pins.ts';

/** Copied replies are labelled as machine-written at both ends. */
const AI_MARK = '【AI生成】';
const COPIED_TOAST_MS = 2000;

const NO_SERVICES: ChatViewServices = {
  ...PLAIN_BUBBLES,
  fileUrl: String,
  open() {},
  download() {},
  notify() {},
  lang: () => 'en',
};

export type ViewContext = ReturnType<typeof createContext>;

const KEY: InjectionKey<ViewContext> = Symbol('chat view');

export function provideView(props: ChatViewProps, emit: EmitFn<ChatViewEvents>): ViewContext {
  // Merged once, when the view is set up, so a service replaced later goes unnoticed. `show`,
  // `defaults` and `items` are read from `props` at each call instead.
  const services = { ...NO_SERVICES, ...props.services };
  const context = createContext(services, props, emit);
  provideBubbleServices(services);
  provide(KEY, context);
  return context;
}

export function useView(): ViewContext {
  // Finds what `provideView` provided further up the component tree, so rows of one view share the
  // same pins.
  const context = inject(KEY);
  if (!context) throw new Error('A chat row was drawn outside a chat view');
  return context;
}

function createContext(services: ChatViewServices, props: ChatViewProps, emit: EmitFn<ChatViewEvents>) {
  const { t, fileUrl, lang, open, download, notify } = services;
  return {
    t,
    fileUrl,
    lang,
    emit,
    pins: createPins(),
    // Only an explicit false hides: with `{ tools: false }`, plans still show, as does everything
    // when `show` is absent.
    shows: (kind: Hideable) => props.show?.[kind] !== false,

    fileAction(action: FileAction, path: string, givenName?: string): void {
      const name = givenName || fileNameOf(path);
      // Emitted ahead of the `defaults` check, so the host hears of the action even when the view
      // itself does nothing.
      emit('file', { action, path, name });
      if (!props.defaults) return;
      if (action === 'download') download(path, name);
      else if (action === 'reveal') open('files', { reveal: path });
      else open('preview', { path, name });
    },

    openCite(given: Cite): void {
      const cite = enrichCite(given, props.items);
      emit('cite', cite);
      if (props.defaults) open('knowledge', citeTarget(cite));
    },

    subagentAction(item: SubagentItem, action: 'stop' | 'view'): void {
      emit('subagent', item, action);
      // Stopping is left entirely to the host, which learns of it from the event.
      if (action === 'view' && props.defaults)
        open('chat', { sid: item.subId, title: item.name || t('subagentLabel') });
    },

    itemMenu(item: ChatItem, event: MouseEvent): void {
      event.preventDefault();
      event.stopPropagation();
      emit('itemmenu', item, event);
    },

    async copy(item: AssistantItem): Promise<void> {
      emit('copy', item);
      // The event above precedes the outcome, so it does not mean that copying succeeded. Thinking
      // is left out of the copied text.
      await copyText(`${AI_MARK}\n${item.content}\n${AI_MARK}`).then(
        () => notify(t('msgCtxCopied'), '', { type: 'success', timeout: COPIED_TOAST_MS }),
        () => notify(t('error'), t('clipboardUnavailable'), { type: 'error' }),
      );
    },
  };
}
