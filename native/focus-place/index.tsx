import type { FocusPlaceComponent } from './api';

/** The systems of phones keep the place by themselves. */
export const FocusPlace: FocusPlaceComponent = ({ children }) => children;
