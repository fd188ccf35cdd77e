// A picture of very many points in a small file, for tests.
import { crc32, deflateSync } from "node:zlib";

const PNG_SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);

/** Black, and as wide as high: `side` is a multiple of eight. */
export function blackPicture(side: number): Buffer {
  const chunk = (name: string, data: Buffer) => {
    const content = Buffer.concat([Buffer.from(name), data]);
    const sizes = Buffer.alloc(8);
    sizes.writeUInt32BE(data.length);
    sizes.writeUInt32BE(crc32(content), 4);
    return Buffer.concat([sizes.subarray(0, 4), content, sizes.subarray(4)]);
  };
  const head = Buffer.alloc(13);
  head.writeUInt32BE(side);
  head.writeUInt32BE(side, 4);
  // One bit for each point.
  head[8] = 1;
  const points = deflateSync(Buffer.alloc(side * (1 + side / 8)));
  const parts = [chunk("IHDR", head), chunk("IDAT", points), chunk("IEND", Buffer.alloc(0))];
  return Buffer.concat([PNG_SIGNATURE, ...parts]);
}
