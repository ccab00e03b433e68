import { Socket } from 'node:net';

/**
 * Loaded into a host before anything else, it lets every connection to the real APRS-IS servers end at the fake one,
 * so that a station can be set up as people do it and still never reaches the network.
 */
const PORT = Number(process.env.FAKE_APRS_IS_PORT);
const { connect } = Socket.prototype;

Socket.prototype.connect = function (...args) {
  const [options] = Array.isArray(args[0]) ? args[0] : args;
  if (options.host?.endsWith('.aprs2.net')) Object.assign(options, { host: '127.0.0.1', port: PORT });
  return connect.apply(this, args);
};
