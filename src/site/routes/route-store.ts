import { accountRecords } from '../records/account-records.ts';
import { parseRoute } from './route-model.ts';

export const routeStore = accountRecords('route', parseRoute);
