export function startGrowth(): void {}
