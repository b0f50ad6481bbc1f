import { z } from 'zod';

const text = z.string().catch('');
const amount = z.coerce.number().catch(0);

/** The entries of a list that the schema takes; one bad entry doesn't cost the others. */
const usable = <Schema extends z.ZodType>(schema: Schema) =>
  z.array(z.unknown()).transform(entries => entries.flatMap(entry => schema.safeParse(entry).data ?? []));

const tierSchema = z.object({
  label: text,
  /** Conditions on the run; a tier without any holds for every run. */
  when: z.record(z.string(), z.unknown()).catch({}),
  /** Holds over the entry's unit. */
  unit: text,
  min: amount,
  max: amount,
});

const entrySchema = z.object({
  model_name: z.string().min(1),
  display_name: text,
  category: text,
  description: text,
  icon: text,
  currency: z.string().min(1).catch('¥'),
  unit: text,
  min: amount,
  max: amount,
  tiers: usable(tierSchema).catch([]),
});

const recommendSchema = z.object({ enabled: z.coerce.boolean().catch(false), title: text, content: text });

const tableSchema = z.object({
  version: z.union([z.string(), z.number().transform(String)]).catch(''),
  categories: usable(z.string()).catch([]),
  data: usable(entrySchema),
  recommend: recommendSchema.optional().catch(undefined),
});

export type PriceTier = z.output<typeof tierSchema>;
export type PriceEntry = z.output<typeof entrySchema>;
export type PriceRecommendation = z.output<typeof recommendSchema>;

/** The approximate prices that the account site publishes. */
export type PriceTable = z.output<typeof tableSchema>;

/** Reads a price table; nothing for a value without a list of entries. Malformed fields fall back to empty ones. */
export const parsePriceTable = (value: unknown): PriceTable | undefined => tableSchema.safeParse(value).data;
