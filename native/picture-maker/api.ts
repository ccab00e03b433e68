import type { TextStyle } from 'react-native';
import type { SstvModule } from '../link-modules/api';

/** What a page does of the phone module's work on pictures: the station of a desktop host has no eyes and no canvas. */
export type PictureMaker = Required<Pick<SstvModule, 'sstvPickPicture' | 'sstvMakePicture'>>;

/** What stands on the pictures that are made, for whoever shows beforehand how one will look. */
export interface PictureFonts {
  readonly letters: Pick<TextStyle, 'fontFamily' | 'fontWeight'>;
  readonly emoji: Pick<TextStyle, 'fontFamily'>;
}
