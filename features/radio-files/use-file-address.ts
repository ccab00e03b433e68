import { useEffect, useState } from 'react';
import { useStationLost } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';

/** Where this window finds a stored file, by the key of its bytes: undefined until that is known, null when they are gone. */
export function useFileAddress(key: string | null): string | null | undefined {
  const { radioFiles } = useStation();
  const isLost = useStationLost();
  const [found, setFound] = useState<{ readonly key: string; readonly address: string | null } | null>(null);
  useEffect(() => {
    if (key === null || isLost) return;
    let wanted = true;
    detached(
      'files.address',
      radioFiles.address(key).then((address) => wanted && setFound({ key, address })),
    );
    return () => {
      wanted = false;
    };
  }, [key, radioFiles, isLost]);
  if (key === null) return null;
  return found?.key === key ? found.address : undefined;
}
