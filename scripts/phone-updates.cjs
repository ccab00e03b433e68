const CERTIFICATE = { keyid: 'main', alg: 'rsa-v1_5-sha256' };

/**
 * Lets phones replace the app's scripts from an address of ours, which a build names in `EXPO_PUBLIC_PHONE_UPDATES_URL`. They
 * run nothing that isn't signed: `EXPO_PUBLIC_PHONE_UPDATES_CERTIFICATE` is the path of the certificate, from this project's
 * folder on.
 */
module.exports = (config) => {
  const { EXPO_PUBLIC_PHONE_UPDATES_URL: url, EXPO_PUBLIC_PHONE_UPDATES_CERTIFICATE: certificate } = process.env;
  if (!url) return { ...config, updates: { enabled: false } };
  if (!certificate)
    throw new Error('EXPO_PUBLIC_PHONE_UPDATES_URL needs EXPO_PUBLIC_PHONE_UPDATES_CERTIFICATE beside it');
  return {
    ...config,
    // Scripts fit only the app that they were made with.
    runtimeVersion: { policy: 'fingerprint' },
    updates: { url, codeSigningCertificate: certificate, codeSigningMetadata: CERTIFICATE },
  };
};
