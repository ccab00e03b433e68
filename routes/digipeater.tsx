export { DigipeaterScreen as default } from '../features/digipeater/digipeater-screen';
