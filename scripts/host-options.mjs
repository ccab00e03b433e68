import { resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { Failure } from './command.mjs';

/** A port of the host's own: 144.800 MHz is where APRS lives in most of Europe. */
const USUAL_PORT = 14480;

const FROM_SOURCE = { start: 'npm start --', stop: 'npm stop' };

const help = ({ start, stop, more = '' }) => `${start} [options]

Starts the station and shows it in your browser. Ctrl-C stops it. Where it is already running, only shows it;
"${stop}" then stops it.${more}

  --port N        listen on another port than ${USUAL_PORT}; 0 takes any free one
  --data DIR      keep everything heard, sent and set up in another directory
  --no-open       print the page's address and leave the browser alone
  --flag NAME=on  switch a feature on, or off with NAME=off; may be given several times
  --help          show this`;

const OPTIONS = {
  port: { type: 'string' },
  data: { type: 'string' },
  'no-open': { type: 'boolean' },
  flag: { type: 'string', multiple: true },
  help: { type: 'boolean' },
  // Given by what starts the station when its owner signs in.
  'at-login': { type: 'boolean' },
  // Where the page comes from in "npm run dev".
  bundler: { type: 'string' },
};

/** The options of `npm start`, or of what is `typed` in its place, or null when it was only asked for help. */
export function readHostOptions(typed = FROM_SOURCE, args = process.argv.slice(2)) {
  const given = parse(typed, args);
  if (given.help) {
    console.log(help(typed));
    return null;
  }
  return {
    port: readPort(given.port),
    isPortChosen: given.port !== undefined,
    // npm runs in the project's folder; the person who typed the path may be in another.
    data: given.data === undefined ? null : resolve(process.env.INIT_CWD ?? '', given.data),
    open: !given['no-open'] && !given['at-login'],
    atLogin: given['at-login'] ?? false,
    flags: Object.fromEntries((given.flag ?? []).map(readFlag)),
    bundler: given.bundler ?? null,
  };
}

function parse({ start }, args) {
  try {
    return parseArgs({ options: OPTIONS, args }).values;
  } catch (error) {
    throw new Failure(`${error.message.split('. ')[0]}. "${start} --help" lists the options.`);
  }
}

function readPort(text) {
  const port = text === undefined ? USUAL_PORT : Number(text);
  if (text !== '' && Number.isInteger(port) && port >= 0 && port <= 65535) return port;
  throw new Failure(`--port is "${text}", expected a number from 0 to 65535.`);
}

function readFlag(text) {
  const [, name, state] = /^([\w-]+)=(on|off)$/.exec(text) ?? [];
  if (!name) throw new Failure(`--flag is "${text}", expected NAME=on or NAME=off.`);
  return [name, state === 'on'];
}
