export { FirstScreen as default } from '../../shell/first-screen';
