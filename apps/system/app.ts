/*
 * Hands the window component and its stylesheet, imported as text, to appModule.
 */
import { appModule } from '../../web/app-kit/app-module.ts';
import styles from './styles/index.css?inline';
import SystemWindow from './SystemWindow.vue';

export default appModule(SystemWindow, styles);
