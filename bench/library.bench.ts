import { measureProjectPush } from './library/projectPush';

await measureProjectPush();
