import { useLocalSearchParams } from 'expo-router';
import { lazy } from 'react';
import { LeadHome } from '../ui/navigation/lead-home';

/** For whoever changes the look: in `npm run dev`, and in a page that `expo export --dev` built. */
const Gallery = process.env.NODE_ENV === 'development' ? lazy(() => import('../ui/gallery/gallery')) : null;

export default function GalleryRoute() {
  const { chapter } = useLocalSearchParams<{ chapter?: string }>();
  return Gallery ? <Gallery chapter={chapter} /> : <LeadHome />;
}
