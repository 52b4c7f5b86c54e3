/*
 * Hands the window component and its stylesheet, imported as text, to appModule.
 */
import { appModule } from '../../web/app-kit/app-module.ts';
import styles from './styles/index.css?inline';
import TasksWindow from './TasksWindow.vue';

export default appModule(TasksWindow, styles);
