import { Redirect, useLocalSearchParams } from 'expo-router';
import { lazy } from 'react';
import { IS_DEVELOPMENT } from '../foundation/build-settings';

const Gallery = lazy(() => import('../ui/gallery/gallery'));

/** For whoever changes the look; everybody else is sent home. A built page shows it with EXPO_PUBLIC_GALLERY=1. */
export default function GalleryRoute() {
  const { chapter } = useLocalSearchParams<{ chapter?: string }>();
  if (!IS_DEVELOPMENT && process.env.EXPO_PUBLIC_GALLERY !== '1') return <Redirect href="/" />;
  return <Gallery chapter={chapter} />;
}
