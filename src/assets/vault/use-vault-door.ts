import { onScopeDispose, ref } from 'vue'
import { useDeed } from '@/ui/use-deed'
import { usePortfolioVault } from './use-portfolio-vault'

/** What somebody came for: to see the vault, or to count it in their net worth. */
type Aim = 'open' | 'include'

/** The way from the asset tab into the vault. */
export function useVaultDoor() {
  const vault = usePortfolioVault()
  const { busy: isOpening, attempt, giveUp } = useDeed({ icon: '🔒' })
  onScopeDispose(giveUp)
  const showVault = ref(false)
  const showPin = ref(false)
  const pinMode = ref<'verify' | 'setup'>('verify')
  let aim: Aim = 'open'

  /** Only the server knows whether there is a PIN: nobody is asked for a first one before it has told. */
  async function enter(newAim: Aim) {
    aim = newAim
    if (vault.isUnlocked.value) return arrive()
    await attempt('金库暂时打不开', async (current) => {
      const hasPin = await current(vault.knowPin())
      if (hasPin && (await current(vault.authenticateBiometrics()))) return arrive()
      pinMode.value = hasPin ? 'verify' : 'setup'
      showPin.value = true
    })
  }

  function arrive() {
    if (aim === 'include') return vault.setIncludeInNetAsset(true)
    showVault.value = true
    // Another device may have changed the PIN, and this one hears of it only when it asks for something.
    void vault.refreshVaultSummary()
  }

  function toggleInclusion() {
    if (vault.isUnlocked.value) vault.setIncludeInNetAsset(!vault.includeInNetAsset.value)
    else void enter('include')
  }

  return { vault, isOpening, showVault, showPin, pinMode, open: () => enter('open'), arrive, toggleInclusion }
}
