import { UNBUILT_PLACES } from '../../ui/navigation/unbuilt';

// Where packets lead, as far as those screens exist.
export const MAP_PAGE = !UNBUILT_PLACES.has('map');
export const COMPOSER_PAGES = !UNBUILT_PLACES.has('composer');
