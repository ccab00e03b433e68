import { useEffect, useState } from 'react';
import { cachedMailImage, loadMailImage, PictureGone } from '../../../messaging/mail-images';

type MailImage =
  | { readonly kind: 'ready'; readonly uri: string }
  | { readonly kind: 'loading' }
  /** Trying again may help. */
  | { readonly kind: 'failed' }
  | { readonly kind: 'gone' };

const LOADING: MailImage = { kind: 'loading' };

/** A picture that came with app mail, fetched when nobody has seen it yet, and what tries again after a failure. */
export function useMailImage(blob: string): readonly [MailImage, () => void] {
  const [image, setImage] = useState<MailImage>(() => {
    const uri = cachedMailImage(blob);
    return uri === null ? LOADING : { kind: 'ready', uri };
  });
  const loading = image.kind === 'loading';
  useEffect(() => {
    if (!loading) return;
    let wanted = true;
    const show = (answer: MailImage) => {
      if (wanted) setImage(answer);
    };
    loadMailImage(blob).then(
      (uri) => show({ kind: 'ready', uri }),
      (error: unknown) => show({ kind: error instanceof PictureGone ? 'gone' : 'failed' }),
    );
    return () => {
      wanted = false;
    };
  }, [blob, loading]);
  return [image, () => setImage(LOADING)];
}
