/** A certificate by the name that records store, and what people call it. */
export type Certificate = [key: string, label: string]

/** The tickets and licences that go with each trade; those in `_common` are for everybody. */
export const TRADE_CERTS: Record<string, Certificate[]> = {
  _common: [
    ['whmis', 'WHMIS / GHS'],
    ['first_aid', 'First Aid & CPR'],
    ['fall_protection', 'Fall Protection / Working at Heights'],
    ['confined_space', 'Confined Space Entry'],
    ['forklift', 'Forklift'],
    ['aerial_lift', 'Aerial / Scissor Lift (AWP)'],
    ['lockout_tagout', 'Lockout / Tagout'],
    ['h2s_alive', 'H2S Alive'],
    ['ground_disturbance', 'Ground Disturbance'],
    ['traffic_control', 'Traffic Control / Flagger'],
    ['asbestos_awareness', 'Asbestos Awareness'],
    ['fire_watch', 'Fire Watch'],
    ['respirator_fit', 'Respirator Fit Test'],
    ['tdg', 'TDG (Dangerous Goods)'],
    ['swp', 'Safe Work Permit'],
  ],
  Electrician: [
    ['elec_apprentice', 'Apprentice Electrician'],
    ['elec_journeyman', 'Journeyman / Construction Electrician (Red Seal)'],
    ['elec_master', 'Master Electrician'],
    ['fsr_electrical', 'FSR (electrical)'],
    ['arc_flash', 'Arc Flash'],
    ['low_voltage', 'Low-voltage / Class 2'],
  ],
  'Low-voltage / data tech': [
    ['low_voltage', 'Low-voltage / Class 2'],
    ['fiber_optic', 'Fiber optic'],
    ['bicsi', 'BICSI / structured cabling'],
    ['fire_alarm', 'Fire Alarm (CFAA)'],
  ],
  Plumber: [
    ['plumb_journeyman', 'Journeyman Plumber (Red Seal)'],
    ['plumb_master', 'Master Plumber'],
    ['backflow_assembly', 'Backflow Assembly Tester'],
    ['cross_connection', 'Cross-connection Control'],
    ['gas_a', 'Gas A'],
    ['gas_b', 'Gas B'],
    ['medical_gas', 'Medical gas'],
  ],
  'Pipefitter / steamfitter': [
    ['pipe_journeyman', 'Journeyman Steamfitter/Pipefitter (Red Seal)'],
    ['pipe_welding', 'Pressure pipe welding'],
    ['gas_a', 'Gas A'],
    ['gas_b', 'Gas B'],
  ],
  Gasfitter: [
    ['gas_a', 'Gas A'],
    ['gas_b', 'Gas B'],
    ['propane', 'Propane / LPG'],
  ],
  'HVAC/R technician': [
    ['hvac_journeyman', 'Refrigeration & A/C Mechanic (Red Seal)'],
    ['refrigeration_f_gas', 'Refrigerant handling / F-gas (ODP)'],
    ['gas_a', 'Gas A'],
    ['gas_b', 'Gas B'],
    ['hvac_ticket', 'HVAC installer'],
  ],
  'Sheet metal worker': [
    ['sheetmetal_journeyman', 'Sheet Metal Worker (Red Seal)'],
    ['tab', 'Testing/Adjusting/Balancing (TAB)'],
  ],
  Welder: [
    ['cwb', 'CWB (Canadian Welding Bureau)'],
    ['welder_journeyman', 'Welder (Red Seal)'],
    ['asme', 'ASME pressure'],
    ['csa_w47', 'CSA W47.1 structural'],
    ['weld_stick', 'SMAW / Stick'],
    ['weld_mig', 'GMAW / MIG'],
    ['weld_tig', 'GTAW / TIG'],
  ],
  Boilermaker: [
    ['boilermaker', 'Boilermaker (Red Seal)'],
    ['asme', 'ASME pressure'],
    ['pressure_welding', 'Pressure welding'],
  ],
  'Ironworker / structural steel': [
    ['ironworker', 'Ironworker (Red Seal)'],
    ['rigging', 'Rigging'],
    ['signal_person', 'Signal person'],
    ['welder_journeyman', 'Welder'],
  ],
  'Millwright / industrial mechanic': [
    ['millwright', 'Industrial Mechanic / Millwright (Red Seal)'],
    ['rigging', 'Rigging'],
    ['laser_align', 'Laser alignment'],
  ],
  'Heavy equipment operator': [
    ['heo_excavator', 'Excavator'],
    ['heo_loader', 'Loader'],
    ['heo_dozer', 'Dozer'],
    ['heo_grader', 'Grader'],
    ['heo_backhoe', 'Backhoe'],
    ['ground_disturbance', 'Ground Disturbance'],
  ],
  'Crane operator': [
    ['crane_mobile', 'Mobile Crane Operator'],
    ['crane_tower', 'Tower Crane Operator'],
    ['crane_boom', 'Boom Truck'],
    ['rigging', 'Rigging'],
    ['signal_person', 'Signal person'],
  ],
  'Mason / bricklayer': [
    ['mason_journeyman', 'Bricklayer / Mason (Red Seal)'],
    ['swing_stage', 'Swing stage / suspended access'],
  ],
  'Concrete finisher': [
    ['concrete_journeyman', 'Concrete Finisher (Red Seal)'],
    ['concrete_pump', 'Concrete pump operator'],
  ],
  'Rebar / reinforcing': [
    ['rodworker', 'Reinforcing Ironworker / Rodworker'],
    ['rigging', 'Rigging'],
  ],
  Painter: [
    ['painter_journeyman', 'Painter & Decorator (Red Seal)'],
    ['swing_stage', 'Swing stage / suspended access'],
    ['coatings', 'Industrial coatings (NACE/SSPC)'],
  ],
  'Drywall / taper': [
    ['drywall_journeyman', 'Drywall Finisher / Taper'],
    ['stilts', 'Stilts'],
  ],
  Insulator: [
    ['insulator_journeyman', 'Insulator / Heat & Frost (Red Seal)'],
    ['asbestos_abatement', 'Asbestos abatement'],
  ],
  Roofer: [
    ['roofer_journeyman', 'Roofer (Red Seal)'],
    ['torch_roof', 'Torch-on / hot works'],
    ['swing_stage', 'Swing stage / suspended access'],
  ],
  Glazier: [
    ['glazier_journeyman', 'Glazier (Red Seal)'],
    ['swing_stage', 'Swing stage / suspended access'],
  ],
  'Flooring installer': [['floorlayer', 'Floorcovering Installer (Red Seal)']],
  'Tile setter': [['tilesetter', 'Tilesetter (Red Seal)']],
  Landscaper: [
    ['landscape_horticulturist', 'Landscape Horticulturist (Red Seal)'],
    ['pesticide', 'Pesticide applicator'],
    ['chainsaw', 'Chainsaw'],
  ],
  Demolition: [
    ['demolition', 'Demolition'],
    ['asbestos_abatement', 'Asbestos abatement'],
    ['hazmat', 'Hazmat handling'],
  ],
  Scaffolder: [
    ['scaffold_erector', 'Scaffold Erector'],
    ['scaffold_inspector', 'Scaffold Inspector'],
    ['swing_stage', 'Suspended access'],
  ],
  'Elevator mechanic': [['elevating_devices', 'Elevating Devices Mechanic']],
  'Fire sprinkler fitter': [
    ['sprinkler_fitter', 'Sprinkler Fitter (Red Seal)'],
    ['backflow_assembly', 'Backflow Assembly Tester'],
  ],
  'Fire alarm technician': [
    ['fire_alarm', 'Fire Alarm (CFAA)'],
    ['low_voltage', 'Low-voltage'],
  ],
  'Solar / PV installer': [
    ['pv_installer', 'PV / Solar installer (NABCEP)'],
    ['elec_journeyman', 'Electrician'],
    ['fall_protection', 'Fall Protection'],
  ],
  'Powerline technician': [
    ['powerline', 'Powerline Technician (Red Seal)'],
    ['live_line', 'Live-line / hot'],
    ['bucket_truck', 'Bucket truck'],
  ],
  'Telecom / cabling': [
    ['fiber_optic', 'Fiber optic'],
    ['bicsi', 'BICSI / structured cabling'],
    ['tower_climb', 'Tower climbing & rescue'],
  ],
  Arborist: [
    ['isa_arborist', 'ISA Certified Arborist'],
    ['chainsaw', 'Chainsaw'],
    ['aerial_rescue', 'Aerial rescue'],
    ['bucket_truck', 'Bucket truck'],
  ],
  Locksmith: [['locksmith', 'Licensed Locksmith']],
  'Automotive / diesel mechanic': [
    ['auto_journeyman', 'Automotive Service Tech (Red Seal)'],
    ['diesel_journeyman', 'Heavy Duty / Diesel (Red Seal)'],
    ['ac_refrig', 'A/C refrigerant handling'],
  ],
  'Appliance technician': [
    ['appliance_tech', 'Appliance Service Tech (Red Seal)'],
    ['gas_b', 'Gas B'],
    ['refrigeration_f_gas', 'Refrigerant handling'],
  ],
  'Pest control': [
    ['pesticide', 'Pesticide applicator'],
    ['structural_pest', 'Structural pest control'],
  ],
  'Cleaning / janitorial': [
    ['whmis', 'WHMIS / GHS'],
    ['ipc_clean', 'Infection prevention / cleaning'],
  ],
}
