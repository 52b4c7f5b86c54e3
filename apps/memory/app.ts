/*
 * Joins the memory window and its styles, imported as text, into the app's module.
 */
import { appModule } from '../../web/app-kit/app-module.ts';
import MemoryWindow from './MemoryWindow.vue';
import styles from './styles/index.css?inline';

export default appModule(MemoryWindow, styles);
