export function startContent(): void {}
