/*
 * Gives a worker the same rewired `fetch` and `XMLHttpRequest` as pages.
 */
import { openRequestRoads } from './requests';

openRequestRoads();
