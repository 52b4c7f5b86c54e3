/*
 * Makes the recorder window, with its inlined styles, an app module.
 */
import { appModule } from '../../web/app-kit/app-module.ts';
import RecorderWindow from './RecorderWindow.vue';
import styles from './styles/index.css?inline';

export default appModule(RecorderWindow, styles);
