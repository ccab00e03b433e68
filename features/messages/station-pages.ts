import { UNBUILT_PLACES } from '../../ui/navigation/unbuilt';

/** Whether callsigns can lead to a page about their station. */
export const STATION_PAGES = !UNBUILT_PLACES.has('stations');

/** Whether there is a log to show a packet in. */
export const PACKET_PAGES = !UNBUILT_PLACES.has('packets');

/** Whether nets can be looked for, and have rooms. */
export const NET_PAGES = !UNBUILT_PLACES.has('nets');
