export function startAgencies(): void {}
