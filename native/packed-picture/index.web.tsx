import type { CSSProperties } from 'react';
import type { PackedPictureComponent } from './api';

/** The UI kit's own picture takes three elements, and draws each of them three times until it has loaded. */
export const PackedPicture: PackedPictureComponent = ({ source, size, label = '' }) => (
  <img src={String(source)} width={size} height={size} alt={label} draggable={false} decoding="sync" style={PICTURE} />
);

const PICTURE: CSSProperties = { display: 'block', flexShrink: 0 };
