export { BeaconEditorScreen as default } from '../../../features/beacon/beacon-editor-screen';
