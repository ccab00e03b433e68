/*
 * Loads `./start` before the other modules, then makes its registrations without waiting for the
 * last language.
 */
import './start';
import { registerCarTimers } from '../features/car/car-timers';
import { registerPushTask } from '../features/cloud/push/push-task';
import { speakLastLanguage } from '../foundation/locale/last-language';
import { registerEngineHost } from './engine-host';

void speakLastLanguage();
registerEngineHost();
registerCarTimers();
registerPushTask();
