import { UNBUILT_PLACES } from '../../ui/navigation/unbuilt';

// Where stations lead, as far as those screens exist.
export const ISS_PAGE = !UNBUILT_PLACES.has('iss');
