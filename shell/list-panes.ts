import type { ComponentType } from 'react';
import { ComposerListPane } from '../features/composer/composer-screen';
import { ArchivedListPane } from '../features/messages/list/archived-screen';
import { ThreadListPane } from '../features/messages/list/thread-list-screen';
import { WaitingListPane } from '../features/messages/list/waiting-screen';
import { NetsListPane } from '../features/nets/nets-screen';
import { OtaListPane } from '../features/ota/ota-screen';
import { PacketListPane } from '../features/packets/packets-screen';
import { RadioListPane } from '../features/radio/radio-screen';
import { ServiceListPane } from '../features/services/services-screen';
import { SettingsListPane } from '../features/settings/settings-screen';
import { StationListPane } from '../features/stations/list/stations-screen';
import { MobilesListPane } from '../features/stations/mobiles/mobiles-screen';
import type { PaneSection } from '../ui/navigation/sections';

/** The lists that stand beside their rows' pages in a wide window. A section without one keeps its list in its route. */
export const LIST_PANES: Partial<Readonly<Record<PaneSection, ComponentType>>> = {
  messages: ThreadListPane,
  archived: ArchivedListPane,
  waiting: WaitingListPane,
  settings: SettingsListPane,
  radio: RadioListPane,
  packets: PacketListPane,
  stations: StationListPane,
  services: ServiceListPane,
  mobiles: MobilesListPane,
  nets: NetsListPane,
  ota: OtaListPane,
  composer: ComposerListPane,
};
