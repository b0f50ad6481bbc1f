import { z } from 'zod';
import { accountSiteBaseUrl } from '@/account/site';

const text = z.string().catch('');

const contactMethod = z.object({
  label: text,
  description: text,
  value: text,
  qrCodeUrl: text,
});

const contactConfig = z.object({
  title: text,
  description: text,
  methods: z.array(contactMethod).catch([]),
});

export type ContactMethod = z.infer<typeof contactMethod>;
export type ContactConfig = z.infer<typeof contactConfig>;

/** How users reach the maker, as the account site has it now. */
export async function fetchContactConfig(): Promise<ContactConfig> {
  const response = await fetch(`${accountSiteBaseUrl()}/api/contact`);
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  const answer = z.object({ data: contactConfig }).parse(await response.json());
  return answer.data;
}

/** The id alone, without the word for it that stands before it. */
export const contactId = (value: string): string => value.replace(/^微信号[:：]\s*/, '').trim();
