export { BeaconEditorScreen as default } from '../../../features/beacon-editor/beacon-editor-screen';
