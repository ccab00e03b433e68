export { OtaOpsScreen as default } from '../../features/ota/record/ops-screen';
