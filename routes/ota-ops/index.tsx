export { OtaOpsScreen as default } from '../../features/ota/ops-screen';
