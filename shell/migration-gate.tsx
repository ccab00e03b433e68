import type { ReactNode } from 'react';
import { useEngineValue } from '../engine/use-engine';
import { useT } from '../foundation/locale/i18n-provider';
import { onComputer } from '../ui/screen-hooks';
import { BusyNotice, Covered } from './full-page';

/** Covers the screens while the station brings its database up to date: they have nothing to show yet. */
export function MigrationGate({ children }: { readonly children: ReactNode }) {
  const t = useT();
  // A new database is made in steps as well, but holds nothing that anybody could worry about.
  const migrating = useEngineValue((engine) => engine.migrating !== null && engine.migrating.from > 0);
  const detail = t(onComputer() ? 'layout.migrating.detail.computer' : 'layout.migrating.detail');
  return (
    <Covered covered={migrating} notice={<BusyNotice title={t('layout.migrating')} detail={detail} />}>
      {children}
    </Covered>
  );
}
