/*
 * Joins the Chinese areas into the one flat dictionary from which texts are looked up by key. Keys
 * carry no area prefix, so they have to be unique across areas.
 */
import appKit from './zh-CN/app-kit.ts';
import appTexts from './zh-CN/app-texts.ts';
import chatApp from './zh-CN/chat-app.ts';
import chatPane from './zh-CN/chat-pane.ts';
import chatSidebar from './zh-CN/chat-sidebar.ts';
import chatView from './zh-CN/chat-view.ts';
import chatWire from './zh-CN/chat-wire.ts';
import core from './zh-CN/core.ts';
import markdown from './zh-CN/markdown.ts';
import services from './zh-CN/services.ts';
import verify from './zh-CN/verify.ts';
import voice from './zh-CN/voice.ts';
import windowFrame from './zh-CN/window.ts';
import desktop from './zh-CN/desktop.ts';
import menubar from './zh-CN/menubar.ts';
import dialogs from './zh-CN/dialogs.ts';
import setup from './zh-CN/setup.ts';

/**
 * With a duplicate key the later spread would win without an error. While keys are unique, the
 * order has no effect.
 */
export const zhCN = {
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
