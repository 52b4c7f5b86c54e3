import type { UserItem } from '../../../web/chat/turn/items.ts';
import type { UserMessage } from '../../../web/chat/wire/parse.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';

const parsed = new WeakMap<UserItem, { content: string; view: UserMessage }>();

/** What the user wrote and attached. Each message is parsed once, and again only when its content changes. */
export function userMsgView(os: Pick<Os, 'parseUserMessage'>, item: UserItem): UserMessage {
  const { content } = item;
  const known = parsed.get(item);
  if (known?.content === content) return known.view;
  const view = os.parseUserMessage(content);
  parsed.set(item, { content, view });
  return view;
}
