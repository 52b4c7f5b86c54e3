/*
 * Joins the settings window and its inlined styles into one app module.
 */
import { appModule } from '../../web/app-kit/app-module.ts';
import styles from './styles/index.css?inline';
import SettingsWindow from './window/SettingsWindow.vue';

export default appModule(SettingsWindow, styles);
