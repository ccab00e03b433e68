import type { SstvModule } from '../link-modules/api';

/** What a page does of the phone module's work on pictures: the station of a desktop host has no eyes and no canvas. */
export type PictureMaker = Required<Pick<SstvModule, 'sstvPickPicture' | 'sstvMakePicture'>>;
