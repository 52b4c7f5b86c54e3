/*
 * Joins the sessions window and its inlined styles into one app module.
 */
import { appModule } from '../../web/app-kit/app-module.ts';
import styles from './styles/index.css?inline';
import SessionsWindow from './SessionsWindow.vue';

export default appModule(SessionsWindow, styles);
