import type { ServicesFeature } from '../../engine/features/services';
import { UTILITY_BOT } from '../../foundation/build-settings';
import { deriveQrxState, shouldAutoPull } from './bots/qrx-mailbox';
import { ALL_IN_ONE, BUILT_IN_SERVICES } from './built-in';
import { commandForText, commandRequestsAck, findCommand, renderCommand } from './command-text';
import { ServiceDirectory } from './service-directory';
import { clearUserServices, loadUserServices, saveUserServices } from './user-services';

/** Nobody would answer at the callsign that stands in for an operator who isn't named. */
const RUNNING_SERVICES = BUILT_IN_SERVICES.filter((service) => service !== ALL_IN_ONE || UTILITY_BOT !== '');

/** The service directory, for the station and for its windows. */
export const SERVICES: ServicesFeature = {
  registryOf(userServices) {
    const directory = new ServiceDirectory(RUNNING_SERVICES);
    directory.merge(userServices);
    return directory;
  },
  loadUserServices,
  saveUserServices,
  clearUserServices,
  commandForText,
  findCommand,
  renderCommand,
  commandRequestsAck,
  shouldAutoPull,
  qrxCaught: (messages) => deriveQrxState(messages).caught,
};
