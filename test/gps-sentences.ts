import { nmeaSentence } from '../core';

/** What a receiver near Munich says each second, from this second of the day on. */
export function gpsSecond(second: number): string {
  const time = `12${String(Math.floor(second / 60)).padStart(2, '0')}${String(second % 60).padStart(2, '0')}.00`;
  const place = '4808.7500,N,01137.5000,E';
  return [
    nmeaSentence(`GPGGA,${time},${place},1,09,1.2,520.0,M,47.0,M,,`),
    nmeaSentence(`GPRMC,${time},A,${place},10.0,360.0,261226,,,A`),
    '',
  ].join('\r\n');
}
