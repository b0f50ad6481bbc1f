import { delimiter } from 'node:path';

/** Variables that stay with the host: its own may hold the secret that signs requests. */
const ownNames = new Set(['node_options', 'node_channel_fd', 'node_channel_serialization_mode', 'node_path']);
const isOwn = (name: string) => ownNames.has(name) || name.startsWith('tavrel_');

/** The environment of a program that isn't ours. */
export function buildChildEnv(
  parent: NodeJS.ProcessEnv,
  overrides: Record<string, string>,
  firstOnPath: readonly string[] = [],
): Record<string, string> {
  const env: Record<string, string> = {};
  for (const [name, value] of Object.entries(parent)) {
    if (value !== undefined && !isOwn(name.toLowerCase())) env[name] = value;
  }
  if (firstOnPath.length > 0) {
    // Windows writes "Path".
    const name = Object.keys(env).find(key => key.toLowerCase() === 'path') ?? 'PATH';
    env[name] = [...firstOnPath, ...(env[name] ? [env[name]] : [])].join(delimiter);
  }
  return { ...env, ...overrides };
}
