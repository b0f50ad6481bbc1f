import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { Socket } from 'node:net';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** As much of the X protocol as it takes to see new windows and to read and write their properties. */
export interface XServer {
  /** The window that holds all others. */
  readonly root: number;
  /** Every window that any program has made since the connection began, on the screen or not. */
  newWindows(): Promise<readonly number[]>;
  /** The property's numbers; none when the window has no such property. */
  readProperty(window: number, name: string): Promise<number[]>;
  writeProperty(window: number, name: string, values: readonly number[]): Promise<void>;
  /** Makes a window black until its program has drawn something. */
  paintBlack(window: number): void;
  close(): void;
}

const opcodes = {
  changeWindowAttributes: 2,
  internAtom: 16,
  changeProperty: 18,
  getProperty: 20,
  getInputFocus: 43,
};
const createNotify = 16;

const padded = (bytes: Buffer) => Buffer.concat([bytes, Buffer.alloc(-bytes.length & 3)]);
const words = (...values: number[]) => Buffer.from(Uint32Array.from(values).buffer);

function command(opcode: number, rest = Buffer.alloc(0)): Buffer {
  const head = Buffer.from([opcode, 0, 0, 0]);
  head.writeUInt16LE(rest.length / 4 + 1, 2);
  return Buffer.concat([head, rest]);
}

async function read(socket: Socket, length: number): Promise<Buffer> {
  if (length === 0) return Buffer.alloc(0);
  for (;;) {
    const bytes: Buffer | null = socket.read(length);
    if (bytes?.length === length) return bytes;
    if (bytes || socket.destroyed) throw new Error('the X server has gone');
    await once(socket, 'readable');
  }
}

/** The secret for this display, from the file where the session keeps it; empty for a server that asks for none. */
function findSecret(display: string): Buffer {
  let bytes: Buffer;
  try {
    bytes = readFileSync(process.env.XAUTHORITY ?? join(homedir(), '.Xauthority'));
  } catch {
    return Buffer.alloc(0);
  }
  let at = 0;
  const field = () => {
    const start = at + 2;
    at = start + bytes.readUInt16BE(at);
    return bytes.subarray(start, at);
  };
  while (at < bytes.length) {
    at += 2;
    const [, number, , secret] = [field(), String(field()), field(), field()];
    if (number === '' || number === display) return secret;
  }
  return Buffer.alloc(0);
}

/** Answers the root window. */
async function greet(socket: Socket, display: string): Promise<number> {
  const secret = findSecret(display);
  const method = Buffer.from(secret.length > 0 ? 'MIT-MAGIC-COOKIE-1' : '');
  const littleEndian = 'l'.charCodeAt(0);
  const protocolVersion = 11;
  const greeting = Uint16Array.of(littleEndian, protocolVersion, 0, method.length, secret.length, 0);
  socket.write(Buffer.concat([Buffer.from(greeting.buffer), padded(method), padded(secret)]));

  const head = await read(socket, 8);
  const setup = await read(socket, head.readUInt16LE(6) * 4);
  if (head[0] !== 1) throw new Error('the X server refused the connection');
  const vendorLength = setup.readUInt16LE(16);
  const formatCount = setup.readUInt8(21);
  return setup.readUInt32LE(32 + vendorLength + (-vendorLength & 3) + formatCount * 8);
}

/**
 * `name` is the value of DISPLAY. Each command must have been answered before the next one. The signal ends the
 * connection, and whatever waits for it.
 */
export async function connectToXServer(name: string, signal: AbortSignal): Promise<XServer> {
  const [, host = '', display = '0'] = /^(?:unix)?(.*):(\d+)/.exec(name) ?? [];
  const place = host ? { host, port: 6000 + Number(display) } : { path: `/tmp/.X11-unix/X${display}` };
  const socket = new Socket({ signal }).connect(place);
  await once(socket, 'connect');
  // A later failure reaches whoever waits for an answer.
  socket.on('error', () => {});
  const root = await greet(socket, display);
  const created: number[] = [];
  const atoms = new Map<string, number>();

  async function ask(question: Buffer): Promise<Buffer> {
    socket.write(question);
    for (;;) {
      const head = await read(socket, 32);
      if (head[0] === 0) throw new Error(`the X server refused a command (${head[1]})`);
      if (head[0] === 1) return Buffer.concat([head, await read(socket, head.readUInt32LE(4) * 4)]);
      if (head[0] === createNotify) created.push(head.readUInt32LE(8));
    }
  }

  async function atomOf(text: string): Promise<number> {
    const known = atoms.get(text);
    if (known) return known;
    const question = Buffer.concat([words(text.length), padded(Buffer.from(text))]);
    const atom = (await ask(command(opcodes.internAtom, question))).readUInt32LE(8);
    atoms.set(text, atom);
    return atom;
  }

  const changeAttribute = (window: number, attribute: number, value: number) =>
    socket.write(command(opcodes.changeWindowAttributes, words(window, attribute, value)));
  const [backgroundPixel, eventMask] = [1 << 1, 1 << 11];
  const aboutNewWindows = 1 << 19;
  changeAttribute(root, eventMask, aboutNewWindows);

  return {
    root,
    async newWindows() {
      await ask(command(opcodes.getInputFocus));
      return created;
    },
    async readProperty(window, property) {
      const question = words(window, await atomOf(property), 0, 0, 1024);
      const answer = await ask(command(opcodes.getProperty, question));
      const isNumbers = answer[1] === 32;
      const count = isNumbers ? answer.readUInt32LE(16) : 0;
      return Array.from({ length: count }, (_, index) => answer.readUInt32LE(32 + index * 4));
    },
    async writeProperty(window, property, values) {
      const atom = await atomOf(property);
      socket.write(command(opcodes.changeProperty, words(window, atom, atom, 32, values.length, ...values)));
    },
    paintBlack: window => void changeAttribute(window, backgroundPixel, 0xff000000),
    close: () => void socket.destroy(),
  };
}
