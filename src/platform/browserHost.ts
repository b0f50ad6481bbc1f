import { type FacetMember, type FacetName, facetMembers, memberKind } from '@/common/bridge/members';
import { version } from '../../package.json';
import type { Facet, PlatformHost, QelFacet } from './platformHost';
import { PlatformUnsupportedError, unsupportedResult } from './unsupported';
import { lazyWebFacets } from './web/lazyFacets';

/**
 * The names are checked against the facet's members, but the values are unknown to the compiler: a
 * substitute of the wrong shape still compiles.
 */
type Substitutes<Name extends FacetName> = Partial<Record<FacetMember<Name>, unknown>>;

const nothing = () => {};
const resolveNothing = async () => {};
const neverFires = () => nothing;
/**
 * The value is made once, when the table is built, and each call resolves to that same object.
 */
const answer =
  <Value>(value: Value) =>
  async () =>
    value;
const unsupported = (member: string) => answer(unsupportedResult(`web.${member}`));
/**
 * Adds the error to the fields that a caller reads from a normal answer, so code that goes through
 * `pages` or `paths` finds an empty list and not undefined.
 */
const unsupportedWith = (member: string, fields: object) =>
  answer({ ...fields, error: unsupportedResult(`web.${member}`).error });

/** Members that `own` doesn't name do nothing, never fire or answer that this edition lacks them, by their kind. */
function substituteFacet<Name extends FacetName>(name: Name, own: Substitutes<Name>): Facet<Name> {
  const members = facetMembers[name].map((member: string) => {
    const kind = memberKind(member);
    const byKind = kind === 'subscription' ? neverFires : kind === 'message' ? nothing : unsupported(member);
    return [member, (own as Record<string, unknown>)[member] ?? byKind];
  });
  return Object.fromEntries(members) as Facet<Name>;
}

const noDepthVideo = unsupportedResult('web.depthVideo');

/**
 * `depthVideo` is an object of its own with members below it. The choice by kind works on the
 * facet's direct members and doesn't reach into it, so its members are written out here.
 */
const processSubstitutes: Substitutes<'process'> = {
  extractVideoCopy: unsupportedWith('extractVideoCopy', { ok: false }),
  comicExtractVideoCopy: unsupportedWith('comicExtractVideoCopy', { ok: false }),
  comicRemoveWatermarks: unsupportedWith('comicRemoveWatermarks', {
    ok: false,
    processed: 0,
    failed: 0,
    pages: [],
    errors: [],
    skipped: [],
  }),
  depthVideo: {
    ensureModel: answer({ state: 'failed', percent: 0, error: noDepthVideo.error }),
    onModelStatus: neverFires,
    prepare: answer(noDepthVideo),
    readFrame: answer(noDepthVideo),
    writeFrame: answer(noDepthVideo),
    encode: answer(noDepthVideo),
    cancel: answer({ success: false }),
    onProgress: neverFires,
  },
};

const shellSubstitutes: Substitutes<'shell'> = {
  getSystemInfo: answer({
    platform: 'web',
    arch: 'web',
    translated: false,
    osRelease: '',
    cpuCount: 0,
    totalMemory: 0,
    shellVersion: '',
    runtimeVersion: '',
    engineVersion: '',
  }),
  platform: 'web',
  quit: resolveNothing,
  setLumaroWorkbenchState: resolveNothing,

  peekCrashMarkers: answer([]),
  clearCrashMarkers: resolveNothing,
  getMainDiagnostic: answer({}),
  getGpuMode: answer({ gpu_crashes: 0 }),
  getGpuStatus: answer({ softwareRender: false, gpuCompositing: 'unsupported' }),
  logError: (entry: unknown) => console.error('[web.logError]', entry),

  isOwnJpegOnClipboard: () => false,
  readClipboardFiles: unsupportedWith('readClipboardFiles', { success: false, paths: [] }),

  isWindowMaximized: answer({ success: true, isMaximized: false }),
  openExternal: async (address: string) => {
    // With `noopener` window.open returns null even when the tab opens, so its result can't serve
    // as the answer.
    window.open(address, '_blank', 'noopener,noreferrer');
    return { success: true };
  },

  checkForUpdates: answer(null),
  getCurrentVersion: answer(version),
  getUpdateStatus: answer({
    updateAvailable: false,
    downloadedUpdate: false,
    currentVersion: version,
    updateInfo: null,
  }),
  readForceUpgradeCache: answer(null),
  writeForceUpgradeCache: answer({ success: true }),
  clearForceUpgradeCache: answer({ success: true }),
  readPendingUpdate: answer(null),
  clearPendingUpdate: answer({ success: true }),
  checkModuleUpdate: unsupportedWith('checkModuleUpdate', {
    hasUpdate: false,
    currentVersion: version,
    latestVersion: version,
    type: 'patch',
  }),
  openPanLink: answer({ success: false }),
  getModuleVersion: answer({ version, appVersion: version }),
};

/** Any member can be read; calling one says that it is missing. Awaiting the object answers the object itself. */
const noAgentRuntime: QelFacet = new Proxy(
  {},
  {
    get(_, member) {
      // Awaiting a value reads its `then`. If the proxy answered a function there, the await would
      // call it as if the object were a promise. Symbols are what the language itself looks up,
      // for instance when it turns an object into text.
      if (typeof member === 'symbol' || member === 'then') return undefined;
      if (memberKind(member) === 'subscription') return neverFires;
      // The error is thrown inside an async function, so a caller gets a rejected promise and not
      // an exception at the call.
      return async () => {
        throw new PlatformUnsupportedError(`web.qel.${member}`);
      };
    },
  },
);

/** The browser edition: no host, a web back end on the page's own origin. */
export function createBrowserHost(): PlatformHost {
  // The three facets after the spread replace any of the same name that the lazy ones bring.
  return {
    kind: 'web',
    capabilities: {
      localFiles: false,
      ffmpeg: false,
      windowControls: false,
      qel: false,
      clipboardFiles: false,
      autoUpdate: false,
      payments: true,
    },
    ...lazyWebFacets(),
    process: substituteFacet('process', processSubstitutes),
    shell: substituteFacet('shell', shellSubstitutes),
    qel: noAgentRuntime,
  };
}
