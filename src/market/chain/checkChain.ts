import { z } from 'zod';
import { expandCapsules } from '@/canvas/model/mentions/capsules';
import { isRecord } from '@/common/isRecord';
import { webLinkOf } from '@/platform/openLink';
import { copiedFields, maxChainNodes, type PlainValue, type RecipeChain } from './records';

const plain = z.union([z.string(), z.number(), z.boolean(), z.null()]);
const isPlain = (value: unknown): value is PlainValue => plain.safeParse(value).success;

/** Whoever takes a work is to read what he sends. */
const shown = plain.transform(value => (typeof value === 'string' ? expandCapsules(value) : value));

/** Only plain values are settings. Whatever else a stranger put there is left behind, unread. */
const params = z.unknown().transform(given => {
  const entries = isRecord(given) ? Object.entries(given) : [];
  return Object.fromEntries(
    entries.filter(([, value]) => (Array.isArray(value) ? value.every(isPlain) : isPlain(value))),
  ) as Record<string, PlainValue | PlainValue[]>;
});

/** Further out, a node would shrink the whole canvas in every overview. */
const coordinate = z.number().min(-1e6).max(1e6);
const mode = z.enum(['TEXT', 'IMAGE', 'VIDEO', 'AUDIO']);

/** A field that may be missing, and is left out when it holds nothing. */
const optional = <Schema extends z.ZodType>(schema: Schema) =>
  schema.nullish().transform(value => value ?? undefined);

function chainOf(isMedium: (address: string) => boolean) {
  const medium = z.string().refine(address => address === '' || isMedium(address));
  const data = z.object({
    ...Object.fromEntries(['name', ...copiedFields].map(field => [field, shown.optional()])),
    params: params.optional(),
    refImages: optional(z.array(medium)),
    references: optional(
      z.array(z.object({ nodeId: optional(z.string()), role: optional(z.string()), url: optional(medium) })),
    ),
    output: optional(
      z.object({
        image: optional(medium),
        images: optional(z.array(medium)),
        video: optional(medium),
        audio: optional(medium),
        thumbnail: optional(medium),
      }),
    ),
    fromTemplate: optional(z.boolean()),
    templateId: optional(z.string()),
    templateAuthor: optional(z.string()),
    mktTemplateIds: optional(z.array(z.string())),
  });
  return z
    .object({
      version: z.literal(1),
      rootNodeId: z.string(),
      mode,
      nodes: z
        .array(
          z.object({
            id: z.string().min(1),
            type: z.string(),
            mode: optional(mode),
            position: z.object({ x: coordinate, y: coordinate }),
            data,
          }),
        )
        .max(maxChainNodes),
      connections: z
        .array(
          z.object({
            source: z.string(),
            target: z.string(),
            sourceHandle: z.string().nullish(),
            targetHandle: z.string().nullish(),
          }),
        )
        .default([]),
      assets: z
        .array(
          z.object({
            role: z.enum(['output', 'ref']),
            nodeId: z.string(),
            cosUrl: medium,
            hash: optional(z.string()),
          }),
        )
        .default([]),
    })
    .refine(({ nodes }) => new Set(nodes.map(({ id }) => id)).size === nodes.length)
    .refine(({ nodes, rootNodeId }) => nodes.some(({ id }) => id === rootNodeId));
}

/** An address on the web. The studio's own pages answer with files of this machine, so those are none. */
export function isWebMedium(address: string): boolean {
  const link = webLinkOf(address);
  return link !== undefined && new URL(link).host !== globalThis.location?.host;
}

const plazaChain = chainOf(isWebMedium);
const localChain = chainOf(address => address.startsWith('asset:') || isWebMedium(address));

/**
 * A chain that comes from the plaza, if it is sound. Its author is a stranger, and the next run uploads whatever media it
 * names: they must lie on the web.
 */
export const readPlazaChain = (value: unknown): RecipeChain | undefined =>
  plazaChain.safeParse(value).data as RecipeChain | undefined;

/** A chain that was stored on this machine, if it is sound. */
export const readLocalChain = (value: unknown): RecipeChain | undefined =>
  localChain.safeParse(value).data as RecipeChain | undefined;
