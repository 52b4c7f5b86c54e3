/*
 * Joins the chat window component and its inlined stylesheet into the app's module.
 */
import { appModule } from '../../web/app-kit/app-module.ts';
import styles from './styles/index.css?inline';
import ChatWindow from './window/ChatWindow.vue';

export default appModule(ChatWindow, styles);
