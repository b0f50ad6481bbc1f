/** The editor's page shares the studio's origin, a secure context, so the runtime's own generator is always there. */
export { newRecordId as generateUUID } from '@/common/recordId';
