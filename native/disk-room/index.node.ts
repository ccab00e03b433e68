/*
 * Measures the free space where the data folder lies, at each call.
 */
import { dataFolder } from '../data-folder';
import { freeBytes } from '../downloads/disk';
import type { DiskRoom } from './api';

export const diskRoom: DiskRoom = () => freeBytes(dataFolder());
