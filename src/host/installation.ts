import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { z } from 'zod';
import type { InstallationAddresses } from '@/common/installation';

/**
 * The outside services of this installation, with what signs calls to them. Comes from its configuration, never from
 * the code; secrets stay in the host and are never logged.
 */
export interface Installation extends InstallationAddresses {
  /** The admin back end, which the host calls with signed requests. */
  adminSite: string;
  adminSigningSecret: string;
  /**
   * The domain whose answers every page may read, subdomains included. Empty when the gateways above have no common
   * one; then only they themselves are read.
   */
  serviceDomain: string;
  /**
   * Where the cloud store's buckets answer in place of their public addresses: "https://store.example/{Bucket}".
   */
  objectStorage?: string;
  /**
   * Where the share pages of video platforms answer in place of their public addresses:
   * "https://pages.example/{Host}", before their path.
   */
  sharePages?: string;
  /** Where the Ark platform's asset library answers: "https://ark.{Region}.example". */
  arkAssets: string;
  /** The domain of the TOS endpoints overseas, "tos-<region>.<domain>". Users who mistype theirs are told. */
  overseasTosDomain: string;
  /** Where the runtime of the models that run on this machine is downloaded. Its content is known from the build. */
  modelRuntime?: string;
  /** Publishes the releases of the agent's runtime. Without it, there is no agent. */
  agentDistribution?: string;
  /** The model that estimates depth. Without it, no films of depth are made. */
  depthModel?: { url: string; sha256: string; sizeBytes: number };
}

const address = z.url({ protocol: /^https?$/ }).transform(text => text.replace(/\/+$/, ''));

const configuration = z.strictObject({
  accountSite: address,
  productGateway: address,
  makerGateway: address,
  arkBase: address,
  arkOverseasBase: address.default('https://ark.ap-southeast.bytepluses.com/api/v3'),
  dashScopeBase: address.default('https://dashscope.aliyuncs.com'),
  geminiBase: address,
  adminSite: address,
  adminSigningSecret: z.string().min(1),
  serviceDomain: z.string().default(''),
  objectStorage: z.string().optional(),
  sharePages: z.string().optional(),
  arkAssets: z.string().min(1),
  overseasTosDomain: z.string().min(1),
  sandboxPage: address.optional(),
  modelRuntime: address.optional(),
  agentDistribution: address.optional(),
  /** A record, which only the file can hold, as the next. */
  practiceAccount: z.strictObject({ username: z.string(), password: z.string() }).optional(),
  depthModel: z
    .strictObject({
      url: address,
      sha256: z.string().regex(/^[0-9a-f]{64}$/),
      sizeBytes: z.int().positive(),
    })
    .optional(),
  /** A table, which only the file can hold. */
  upstreamNames: z.record(z.string(), z.string().min(1)).optional(),
});

/** "accountSite" is set by TAVREL_ACCOUNT_SITE. */
const variableOf = (field: string) => `TAVREL_${field.replace(/[A-Z]/g, '_$&').toUpperCase()}`;

/**
 * Reads the configuration: the file `installation.json` beside the application (or the one that TAVREL_INSTALLATION
 * names), and over it the environment. Answers nothing when neither sets anything; fails on half a configuration.
 */
export function readInstallation(install: string, environment = process.env): Installation | undefined {
  const file = environment.TAVREL_INSTALLATION ?? join(install, 'installation.json');
  const isGiven = environment.TAVREL_INSTALLATION !== undefined || existsSync(file);
  const settings: Record<string, unknown> = isGiven
    ? JSON.parse(readFileSync(file, 'utf8').replace(/^\ufeff/, ''))
    : {};
  for (const field of Object.keys(configuration.shape)) {
    const value = environment[variableOf(field)];
    if (value) settings[field] = value;
  }
  if (Object.keys(settings).length === 0) return undefined;
  const parsed = configuration.safeParse(settings);
  if (parsed.success) return parsed.data;
  throw new Error(`The installation's configuration is not complete:\n${z.prettifyError(parsed.error)}`);
}

export interface PracticeServices {
  installation: Installation;
  /** Serves the built pages as the browser edition, on a port of its own. */
  serveWeb(options: { port: number; pages: string }): Promise<{ address: string; stop(): Promise<void> }>;
  stop(): Promise<void>;
}

/**
 * Without a configuration the studio brings the services that it needs, so that a newcomer can log in at once. They keep
 * their accounts beside the user-data folder, not in it: who is logged in still is after a restart, and the studio's own
 * files hold no secret of theirs.
 */
export async function startPracticeServices(userData: string): Promise<PracticeServices> {
  const { href } = new URL('./sandbox.js', import.meta.url);
  const { startSandbox } = (await import(/* @vite-ignore */ href)) as {
    startSandbox(options: { siteFile: string }): Promise<PracticeServices>;
  };
  const sandbox = await startSandbox({ siteFile: join(`${userData}-practice`, 'site.json') });
  console.log(
    `No installation is configured. Accounts to practise with: ${sandbox.installation.sandboxPage}`,
  );
  return sandbox;
}

/** The part of the installation that pages may know. */
export function pageAddresses(installation: Installation): InstallationAddresses {
  const { accountSite, productGateway, makerGateway, arkBase, geminiBase } = installation;
  const { arkOverseasBase, dashScopeBase, upstreamNames, sandboxPage, practiceAccount } = installation;
  return {
    accountSite,
    productGateway,
    makerGateway,
    arkBase,
    arkOverseasBase,
    dashScopeBase,
    geminiBase,
    upstreamNames,
    sandboxPage,
    practiceAccount,
  };
}
