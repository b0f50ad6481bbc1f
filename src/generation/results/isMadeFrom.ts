import { isRecord } from '@/common/isRecord';
import { isSamePicture } from './samePicture';

const isEmpty = (value: unknown): boolean =>
  value === undefined ||
  value === null ||
  value === '' ||
  (typeof value === 'object' && Object.values(value).every(isEmpty));

/** "/三视图" is no file: only what is written as an address is a medium. */
const isAddress = (text: string) => /^(?:asset|blob|data|file|https?):/.test(text);

/** Whether the same would be asked for now. Media compare with `isSamePicture`; an empty field is none. */
export function isMadeFrom(madeFrom: unknown, inputsNow: unknown): boolean {
  if (isEmpty(madeFrom) || isEmpty(inputsNow)) return isEmpty(madeFrom) && isEmpty(inputsNow);
  if (Array.isArray(madeFrom) && Array.isArray(inputsNow))
    return (
      madeFrom.length === inputsNow.length && madeFrom.every((item, at) => isMadeFrom(item, inputsNow[at]))
    );
  if (isRecord(madeFrom) && isRecord(inputsNow))
    return Object.keys({ ...madeFrom, ...inputsNow }).every(name =>
      isMadeFrom(madeFrom[name], inputsNow[name]),
    );
  if (
    typeof madeFrom === 'string' &&
    typeof inputsNow === 'string' &&
    isAddress(madeFrom) &&
    isAddress(inputsNow)
  )
    return isSamePicture(madeFrom, inputsNow);
  return madeFrom === inputsNow;
}
