/*
 * Joins the notepad's window, styles and self-test into the module that is exported.
 */
import { appModule } from '../../web/app-kit/app-module.ts';
import { selfTest } from './self-test.ts';
import styles from './styles/index.css?inline';
import NotepadWindow from './window/NotepadWindow.vue';

export default { ...appModule(NotepadWindow, styles), selfTest };
