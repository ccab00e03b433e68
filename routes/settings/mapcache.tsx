export { MapCacheScreen as default } from '../../features/basemap/map-cache-screen';
