import { isRecord } from '@/common/isRecord';
import { isText } from '@/common/texts';
import { mapList } from './lists';
import { mediaListFields, singleMediaFields } from './mediaFields';
import type { CanvasNodeData, GroupNodeData, NodeMode, NodeStatus } from './records';

/** A number in their place is still worth reading. */
const texts =
  `prompt originalPrompt negativePrompt name autoName fileName label errorMessage errorSolution errorRawMessage
  errorRawDetails errorCode errorClass errorStage loadingLabel modelName workbenchModel workbenchTaskType aspectRatio
  imageSize quality videoSize extendSeedVideoSize seedConfigAspectRatio taskId taskType reshootSourceNodeId
  extendSourceNodeId extendSourceName sourceNodeId sourceType apiRefChannel duplicateOf copyOf foldedInto foldGroupOf
  toolboxId templateId templateAuthor audioTrackId localFilePath hash assetId imageOverlay textOrigin apiModel
  viewModeName layout`.split(/\s+/);

const choices: Record<string, readonly unknown[]> = {
  status: ['idle', 'loading', 'success', 'error'] satisfies NodeStatus[],
  mode: ['TEXT', 'IMAGE', 'VIDEO', 'AUDIO'] satisfies NodeMode[],
};

const numbers =
  `progress loadingStartedAt loadingBudgetMs importProgress selectedImageIndex colorIndex`.split(' ');

const textLists =
  `refNodeIds refVideoNodeIds refAudioNodeIds promptSourceNodeIds audioSourceNodeIds audioSourceTrackIds
  imageSourceNodeIds apiReferenceNames`.split(/\s+/);

const recordLists = ['references', 'mentionedAssets', 'cardAssets', 'cardCrops'];
const records = ['workbenchParams', 'generationTasks', 'feedbackQr', 'meta', 'foldStack', 'foldGroup'];

type Mend = (value: unknown) => unknown;

const readableText: Mend = value => (typeof value === 'number' ? String(value) : textOnly(value));
const textOnly: Mend = value => (isText(value) ? value : undefined);
const numberOnly: Mend = value => (Number.isFinite(value) ? value : undefined);
const recordOnly: Mend = value => (isRecord(value) ? value : undefined);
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

const mends = new Map<string, Mend>([
  ...texts.map(field => [field, readableText] as const),
  ...Object.entries(choices).map(
    ([field, known]) => [field, (value: unknown) => (known.includes(value) ? value : undefined)] as const,
  ),
  ['nodeKind', textOnly],
  ...numbers.map(field => [field, numberOnly] as const),
  ...textLists.map(field => [field, placesOf(textOnly)] as const),
  ...recordLists.map(field => [field, referencesOnly] as const),
  ...records.map(field => [field, recordOnly] as const),
  ['places', value => (isRecord(value) ? mendFields(value, () => placesOf(textOnly)) : undefined)],
  ...singleMediaFields.map(field => [field, mediumOnly] as const),
  ...mediaListFields.map(field => [field, placesOf(mediumOnly)] as const),
]);

function mendFields<Fields extends Record<string, unknown>>(
  fields: Fields,
  mendOf: (field: string) => Mend | undefined,
): Fields {
  let copy: Record<string, unknown> | undefined;
  for (const [field, value] of Object.entries(fields)) {
    // An empty field is as good as none.
    if (value === undefined || value === null) continue;
    const mend = mendOf(field);
    const mended = mend ? mend(value) : value;
    if (mended === value) continue;
    copy ??= { ...fields };
    if (mended === undefined) delete copy[field];
    else copy[field] = mended;
  }
  return (copy as Fields | undefined) ?? fields;
}

/**
 * Node data whose fields are of the types that all of the studio relies on. A damaged or foreign file may hold anything;
 * what can't be what its field says is left out. Sound data come back as they are.
 */
export const mendNodeData = <Data extends CanvasNodeData | GroupNodeData>(data: Data): Data =>
  mendFields(data, field => mends.get(field));
