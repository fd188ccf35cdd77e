export default { common: { ok: "OK" } };
