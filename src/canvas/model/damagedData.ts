import { isRecord } from '@/common/isRecord';
import { isText } from '@/common/texts';
import { mapList, mapRecord } from './lists';
import { type FieldType, nodeFields } from './nodeFields';
import type { CanvasNodeData, GroupNodeData, NodeMode, NodeStatus } from './records';

type Mend = (value: unknown) => unknown;

const asIs: Mend = value => value;
/** A number in its place is still worth reading. */
const readableText: Mend = value => (typeof value === 'number' ? String(value) : textOnly(value));
const textOnly: Mend = value => (isText(value) ? value : undefined);
const numberOnly: Mend = value => (Number.isFinite(value) ? value : undefined);
const recordOnly: Mend = value => (isRecord(value) ? value : undefined);
const oneOf =
  <Choice>(...known: Choice[]): Mend =>
  value =>
    known.includes(value as Choice) ? value : undefined;
/** A vector picture inside an address would be drawn by the page itself, and may have been made to keep it busy. */
const mediumOnly: Mend = value =>
  isText(value) && !/^\s*data:image\/svg/i.test(value as string) ? value : undefined;

/** Lists that belong together go by their places, so each place stays. */
const placesOf =
  (mend: Mend): Mend =>
  value =>
    Array.isArray(value) ? mapList(value, item => mend(item) ?? '') : undefined;

/** The texts of a reference: its addresses, names and ids. */
const referenceTexts = /(id|url|name|source|type|kind|thumbnail|label)$/i;
const mendReference = (reference: Record<string, unknown>) =>
  mendFields(reference, field => (referenceTexts.test(field) ? readableText : undefined));
const referencesOnly: Mend = value => {
  if (!Array.isArray(value)) return undefined;
  return value.every(isRecord) ? mapList(value, mendReference) : value.filter(isRecord).map(mendReference);
};

const mends: Partial<Record<FieldType, Mend>> = {
  text: readableText,
  number: numberOnly,
  texts: placesOf(textOnly),
  record: recordOnly,
  records: referencesOnly,
  medium: mediumOnly,
  media: placesOf(mediumOnly),
};

const mendOfField = new Map<string, Mend | undefined>([
  ...nodeFields.map(({ name, type }) => [name, mends[type]] as const),
  ['status', oneOf<NodeStatus>('idle', 'loading', 'success', 'error')],
  ['mode', oneOf<NodeMode>('TEXT', 'IMAGE', 'VIDEO', 'AUDIO')],
  ['nodeKind', textOnly],
  ['imageOverlay', readableText],
  ['places', value => (isRecord(value) ? mendFields(value, () => placesOf(textOnly)) : undefined)],
]);

const mendFields = <Fields extends object>(
  fields: Fields,
  mendOf: (field: string) => Mend | undefined,
): Fields =>
  // An empty field is as good as none.
  mapRecord(fields, (value, field) =>
    value === undefined || value === null ? value : (mendOf(field) ?? asIs)(value),
  );

/**
 * Node data whose fields are of the types that all of the studio relies on. A damaged or foreign file may hold anything;
 * what can't be what its field says is left out. Sound data come back as they are.
 */
export const mendNodeData = <Data extends CanvasNodeData | GroupNodeData>(data: Data): Data =>
  mendFields(data, field => mendOfField.get(field));
