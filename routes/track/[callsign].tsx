export { TrackExportScreen as default } from '../../features/stations/track-export-screen';
