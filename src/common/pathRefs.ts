const deepest = 40;

const isMediaReference = (text: string) =>
  text.length <= 4096 && /^(asset:|file:|\/|[a-z]:[\\/])/i.test(text);

function parsed(text: string): unknown {
  try {
    return /^[{[]/.test(text) ? JSON.parse(text) : undefined;
  } catch {
    return undefined;
  }
}

/**
 * Every text in a value that may name a file of this machine, also inside texts that hold JSON. Fails rather than
 * answer a part: what it misses would be taken for unused.
 */
export function collectPathRefs(value: unknown, found = new Set<string>(), depth = 0): Set<string> {
  if (typeof value !== 'string' && (typeof value !== 'object' || value === null || ArrayBuffer.isView(value)))
    return found;
  if (depth > deepest) throw new Error('引用数据嵌套过深，本次不清理');
  if (typeof value === 'string')
    return isMediaReference(value) ? found.add(value) : collectPathRefs(parsed(value), found, depth + 1);
  for (const inner of value instanceof Map || value instanceof Set ? value : Object.values(value))
    collectPathRefs(inner, found, depth + 1);
  return found;
}
