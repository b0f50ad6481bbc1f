/** The rows of the stand-in's configuration, before the studio's patch. */
const tools = ['tool-plugin-install', 'tool-run-command', 'tool-bash', 'tool-pwsh', 'tool-web-search'];
/**
 * Each call makes new row objects, so the two presets do not share their tool rows.
 */
const toolRows = () => tools.map(id => ({ id }));

const presetRows = {
  'preset-create': { id: 'preset-create', config: { tools: toolRows() } },
  'preset-research': { id: 'preset-research', config: { tools: toolRows() } },
};

export const presets = Object.values(presetRows);

/**
 * The preset rows are the same objects as in `presets`, so a change to one in memory shows in both
 * lists. Rows without a config can still be given one by a patch.
 */
export const profile = [
  { id: 'llm-pi-ai', config: {} },
  { id: 'agent-default-model', config: {} },
  { id: 'tool-bash' },
  { id: 'tool-pwsh' },
  { id: 'llm-deepseek' },
  { id: 'auth-official-account' },
  { id: 'auth-official-device' },
  ...presets,
  ...['tool-schedule', 'ui-schedule', 'tool-web-search', 'context-dev'].map(id => ({ id })),
  ...['ui-layout', 'ui-settings-general', 'ui-settings'].map(id => ({ id })),
  { id: 'agent-default-preset', config: { default: 'standard' } },
  { id: 'permission', config: {} },
  { id: 'web-startup', config: { openBrowser: 'webStartup.openBrowser' } },
];
