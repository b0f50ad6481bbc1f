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

/** The ids under which requests and settings may name a model: its own first. */
export function idsOfModel(modelId: string): string[] {
  const [other = '', own = ''] = otherNames.find(([, prefix]) => modelId.startsWith(prefix)) ?? [];
  return other ? [modelId, other + modelId.slice(own.length)] : [modelId];
}
