/** Two families are known by a second name too, in stored nodes and in settings of the back end. */
const otherNames: readonly [other: string, own: string][] = [
  ['parlo-rader-', 'parlo-zorvik-'],
  ['parlo-vazororavo-', 'parlo-quillon-'],
];

/** The id that definitions and adapters know. */
export function canonicalModelId(modelId: string): string {
  const [other = '', own = ''] = otherNames.find(([prefix]) => modelId.startsWith(prefix)) ?? [];
  return own + modelId.slice(other.length);
}

export const isZorvikModel = (modelId: string) => canonicalModelId(modelId).startsWith('parlo-zorvik-');
export const isQuillonModel = (modelId: string) => canonicalModelId(modelId).startsWith('parlo-quillon-');
