/**
 * Builds and takes apart the paths that name animated properties: an element's own param goes by
 * its bare key, that of an effect by a longer path with the effect's id.
 */
export function paramPropertyPath({ paramKey }: { paramKey: string }): string {
  return paramKey;
}

export function effectParamPath({ effectId, paramKey }: { effectId: string; paramKey: string }): string {
  return `effects.${effectId}.params.${paramKey}`;
}

/** Null for the path of an element's own param. */
export function parseEffectParamPath(path: string): { effectId: string; paramKey: string } | null {
  // The id ends at the first ".params." that has text after it, so effects.e1.params.a.b gives e1
  // and a.b.
  const [, effectId, paramKey] = /^effects\.(.+?)\.params\.(.+)$/.exec(path) ?? [];
  return effectId && paramKey ? { effectId, paramKey } : null;
}

export function isPathOfEffect(path: string, effectId: string): boolean {
  return parseEffectParamPath(path)?.effectId === effectId;
}
