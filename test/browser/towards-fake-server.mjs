import { Socket } from 'node:net';

/**
 * Loaded into a station before anything else, it lets every connection to the real APRS-IS servers end at the fake one,
 * and every other way out of this machine nowhere. So a station can be set up as people do it and still never reaches
 * the network.
 */
const FAKE_PORT = Number(process.env.FAKE_APRS_IS_PORT ?? 0);
/** Nobody listens there. */
const NOWHERE = 1;
const HERE = new Set(['localhost', '127.0.0.1', '::1', '']);
const { connect } = Socket.prototype;

Socket.prototype.connect = function (...args) {
  const [options] = Array.isArray(args[0]) ? args[0] : args;
  const host = options.host ?? '';
  if (!HERE.has(host)) {
    const port = (host.endsWith('.aprs2.net') && FAKE_PORT) || NOWHERE;
    Object.assign(options, { host: '127.0.0.1', port });
  }
  return connect.apply(this, args);
};
