/** On iOS the system asks by itself, when the modem first listens and when devices are first looked for. */
const leftToTheSystem = async () => true;

export const requestMicrophone = leftToTheSystem;
export const requestPairedDevices = leftToTheSystem;
export const requestScan = leftToTheSystem;
