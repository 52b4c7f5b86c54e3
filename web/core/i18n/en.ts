/*
 * Merges the tables of the separate areas under `en/` into one flat object.
 */
import appKit from './en/app-kit.ts';
import appTexts from './en/app-texts.ts';
import chatApp from './en/chat-app.ts';
import chatPane from './en/chat-pane.ts';
import chatSidebar from './en/chat-sidebar.ts';
import chatView from './en/chat-view.ts';
import chatWire from './en/chat-wire.ts';
import core from './en/core.ts';
import markdown from './en/markdown.ts';
import services from './en/services.ts';
import verify from './en/verify.ts';
import voice from './en/voice.ts';
import windowFrame from './en/window.ts';
import desktop from './en/desktop.ts';
import menubar from './en/menubar.ts';
import dialogs from './en/dialogs.ts';
import setup from './en/setup.ts';

/**
 * Where two tables share a key, the later spread silently wins, so a key should be unique across
 * them. The merge is shallow: a nested object under a shared key would be replaced whole.
 */
export const en = {
  ...core,
  ...appKit,
  ...appTexts,
  ...services,
  ...markdown,
  ...voice,
  ...verify,
  ...windowFrame,
  ...chatWire,
  ...chatView,
  ...chatPane,
  ...chatApp,
  ...chatSidebar,
  ...desktop,
  ...menubar,
  ...dialogs,
  ...setup,
};
