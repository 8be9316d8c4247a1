export function startLabour(): void {}
