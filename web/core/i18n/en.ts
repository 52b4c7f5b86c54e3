import chatPane from './en/chat-pane.ts';
import chatView from './en/chat-view.ts';
import chatWire from './en/chat-wire.ts';
import core from './en/core.ts';
import services from './en/services.ts';
import windowFrame from './en/window.ts';

export const en = {
  ...core,
  ...services,
  ...windowFrame,
  ...chatWire,
  ...chatView,
  ...chatPane,
};
