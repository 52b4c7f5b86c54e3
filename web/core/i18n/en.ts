import chatPane from './en/chat-pane.ts';
import chatView from './en/chat-view.ts';
import chatWire from './en/chat-wire.ts';
import core from './en/core.ts';
import services from './en/services.ts';

export const en = {
  ...core,
  ...services,
  ...chatWire,
  ...chatView,
  ...chatPane,
};
