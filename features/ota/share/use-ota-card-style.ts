import { useEffect, useState } from 'react';
import { useStation } from '../../../engine/use-station';
import { detached } from '../../../foundation/detached';
import { DEFAULT_CARD_STYLE, type OtaCardStyle } from './card-style';

/** The designs of share cards: first those at hand, then what our web site has by now. */
export function useOtaCardStyle(): OtaCardStyle {
  const { ota } = useStation();
  const [style, setStyle] = useState(DEFAULT_CARD_STYLE);
  useEffect(() => {
    let wanted = true;
    const take = (next: OtaCardStyle) => {
      if (wanted) setStyle(next);
    };
    const read = async () => {
      take(await ota.cachedCardStyle());
      take(await ota.refreshCardStyle());
    };
    detached('ota.cardStyle', read());
    return () => {
      wanted = false;
    };
  }, [ota]);
  return style;
}
