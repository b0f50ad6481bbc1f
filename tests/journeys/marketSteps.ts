/** What journeys on the marketplace do beside the studio: other people's part, and looking at the money. */

import { join } from 'node:path';
import type { Sandbox } from '@sandbox/server';
import type { Page } from 'playwright';
import { submitLogin } from './steps';
import { newBrowserProfile } from './studio';

export type Money = Record<'paid' | 'escrow' | 'refunded' | 'sellers' | 'authors' | 'platform', number>;

/** What happens outside of the studio: staff review, customers scan and pay, time passes. */
export async function practice<Answer>(
  { address }: Sandbox,
  route: string,
  method = 'POST',
): Promise<Answer> {
  return (await fetch(`${address}/_sandbox/${route}`, { method })).json();
}

export const moneyOf = (sandbox: Sandbox) => practice<Money>(sandbox, 'money', 'GET');

/** Somebody at the browser edition of these services, logged in. */
export async function openWebUser(sandbox: Sandbox, name: string): Promise<{ page: Page; sandbox: Sandbox }> {
  const user = sandbox.site.users.find(({ username }) => username === name);
  const pages = join(import.meta.dirname, '../../dist/pages');
  const { address } = await sandbox.serveWeb({ port: 0, pages });
  const page = await (await newBrowserProfile()).newPage();
  await page.goto(address);
  await submitLogin({ page }, { name, password: user?.password });
  await page.getByTitle('用户信息').waitFor();
  return { page, sandbox };
}
