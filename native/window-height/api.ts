/** How high the window is. A keyboard that covers a part of it takes nothing away. */
export type UseWindowHeight = () => number;
