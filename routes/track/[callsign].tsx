export { TrackExportScreen as default } from '../../features/stations/track/track-export-screen';
