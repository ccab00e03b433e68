import { useEffect, useState } from 'react';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';

/** Where this window finds a stored file, by the key of its bytes: undefined until that is known, null when they are gone. */
export function useFileAddress(key: string | null): string | null | undefined {
  const { radioFiles } = useStation();
  const [found, setFound] = useState<{ readonly key: string; readonly address: string | null } | null>(null);
  useEffect(() => {
    if (key === null) return;
    let wanted = true;
    detached(
      'files.address',
      radioFiles.address(key).then((address) => wanted && setFound({ key, address })),
    );
    return () => {
      wanted = false;
    };
  }, [key, radioFiles]);
  if (key === null) return null;
  return found?.key === key ? found.address : undefined;
}
