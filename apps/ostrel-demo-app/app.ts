/*
 * Makes the tour window, with its inlined styles, an app module.
 */
import { appModule } from '../../web/app-kit/app-module.ts';
import styles from './styles/index.css?inline';
import TourWindow from './TourWindow.vue';

export default appModule(TourWindow, styles);
