export { CwChartScreen as default } from '../features/cw/cw-chart-screen';
