/** On iOS the system asks by itself when the modem first listens. */
export async function requestMicrophone(): Promise<boolean> {
  return true;
}
