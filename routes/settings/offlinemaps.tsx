export { OfflineMapsScreen as default } from '../../features/basemap/offline-maps-screen';
