// Written by `npm run types` from the database. Do not edit.

export type Json = any

type Table<Row> = { Row: Row; Insert: Partial<Row>; Update: Partial<Row>; Relationships: [] }

type Tables = Database['public']['Tables']

export interface Database {
  public: {
    Tables: {
      acquisition_ledger: Table<{
        attributed_at: string
        channel: string
        client_id: string | null
        consented: boolean | null
        expires_at: string | null
        fee_accrued: number | null
        fee_schedule_version: number | null
        flags: string[] | null
        id: string
        job_id: string | null
        new_customer: boolean | null
        referrer_id: string | null
        revenue_attributed: number | null
        reward_accrued: number | null
        service: string | null
        source_code: string | null
        status: string | null
        trade: string | null
      }>
      admin_audit: Table<{
        action: string
        actor: string | null
        actor_name: string | null
        actor_role: string | null
        created_at: string
        detail: Json | null
        id: string
        module: string | null
        owner: string | null
        target_id: string | null
        target_label: string | null
        target_type: string | null
      }>
      affiliate_applications: Table<{
        address: string | null
        background: string | null
        city: string | null
        country: string | null
        created_at: string
        email: string | null
        email_confirmed: boolean | null
        full_name: string | null
        id: string
        invited_by_code: string | null
        photo_url: string | null
        postal_code: string | null
        region: string | null
        resume_url: string | null
        state_region: string | null
        status: string | null
      }>
      affiliate_commissions: Table<{
        affiliate_id: string
        amount: number
        created_at: string
        id: string
        payment: string | null
        payout_id: string | null
        period: string
        source: string
        subject_id: string | null
        subject_type: string | null
      }>
      affiliate_messages: Table<{
        affiliate_user_id: string
        body: string
        broadcast: string | null
        created_at: string
        id: string
        mailed_at: string | null
        read_at: string | null
        sender: string
      }>
      affiliate_payouts: Table<{
        affiliate_id: string
        amount: number
        created_at: string
        id: string
        method: string | null
        recorded_by: string | null
        reference: string | null
      }>
      affiliate_profiles: Table<{
        agreement_accepted_at: string | null
        agreement_version: string | null
        brand_color: string | null
        brand_logo_url: string | null
        brand_name: string | null
        code: string
        email: string | null
        is_active: boolean
        joined_at: string
        kyc_country: string | null
        kyc_dob: string | null
        kyc_id1_path: string | null
        kyc_id1_type: string | null
        kyc_id2_path: string | null
        kyc_id2_type: string | null
        kyc_legal_name: string | null
        kyc_notes: string | null
        kyc_status: string
        kyc_submitted_at: string | null
        kyc_video_path: string | null
        payout_email: string | null
        payout_method: string | null
        payout_note: string | null
        sponsor_id: string | null
        suspended: string
        takes_news: boolean
        user_id: string
      }>
      affiliate_referrals: Table<{
        affiliate_id: string
        churn_reason: string | null
        code: string | null
        created_at: string
        id: string
        source: string | null
        subject_id: string
        subject_type: string
        winback_note: string | null
        winback_status: string
      }>
      agency_accounts: Table<{
        agent_type: string | null
        biz_doc_path: string | null
        brand_color: string | null
        brand_logo: string | null
        brand_name: string | null
        dir_bio: string | null
        dir_opt_in: boolean
        dir_region: string | null
        dir_specialties: string | null
        dir_website: string | null
        firm_name: string | null
        kyc_notes: string | null
        kyc_status: string
        kyc_submitted_at: string | null
        owner_id_path: string | null
        owner_photo_path: string | null
        proof_doc_path: string | null
        referred_by_code: string | null
        user_id: string
      }>
      agency_applications: Table<{
        biz_doc_path: string | null
        city: string | null
        contact_name: string | null
        country: string | null
        created_at: string
        email: string
        email_confirmed: boolean
        est_clients: number | null
        firm_name: string
        id: string
        is_invited: boolean
        message: string | null
        owner_id_path: string | null
        owner_photo_path: string | null
        phone: string | null
        proof_doc_path: string | null
        state: string | null
        status: string
        user_id: string | null
        website: string | null
      }>
      agency_relationships: Table<{
        bookkeeper_id: string
        client_id: string
        created_at: string
        id: string
        onboarding_status: string
      }>
      agency_staff: Table<{
        agency_user_id: string
        answer: string | null
        created_at: string
        email: string
        id: string
        role: string
        status: string
        user_id: string | null
      }>
      agency_staff_clients: Table<{
        client_id: string
        staff_id: string
      }>
      agent_promotion_requests: Table<{
        affiliate_id: string
        created_at: string
        decided_at: string | null
        decided_by: string | null
        id: string
        note: string | null
        status: string
      }>
      app_settings: Table<{
        address: string | null
        budget_alert_threshold_percentage: number | null
        business_name: string | null
        city: string | null
        contact_email: string | null
        contact_phone: string | null
        country: string | null
        currency: string | null
        default_geofence_radius_meters: number | null
        default_pay_url: string | null
        gst_number: string | null
        id: number
        logo_url: string | null
        pay_instructions: string | null
        postal_code: string | null
        primary_color: string | null
        province: string | null
        pwa_banner_enabled: boolean | null
        pwa_banner_text: string | null
        sms_enabled: boolean | null
        tagline: string | null
        updated_at: string | null
      }>
      billed_items: Table<{
        ahead: number
        amount: number
        estimate: string | null
        gst: number
        invoice_id: string | null
        kind: string
        line: string
        owner: string
        pst: number
        record: string
        stands: boolean
      }>
      business_credentials: Table<{
        client_id: string
        kind: string
        note: string | null
        number: string | null
        photo: string | null
        updated_at: string
        verified_status: string | null
      }>
      business_setups: Table<{
        bypass_note: string | null
        bypassed_at: string | null
        client_id: string
        crew_size: string | null
        finished_at: string | null
        heard_from: string | null
        lang: string
        marketplace_interest: boolean | null
        started_at: string
        trade_key: string | null
        years_in_business: string | null
      }>
      callbacks: Table<{
        assigned_to: string | null
        billable: boolean
        created_by: string | null
        customer_id: string | null
        customer_name: string | null
        description: string | null
        employer: string
        id: string
        invoice_id: string | null
        job_id: string | null
        reported_on: string | null
        resolution: string | null
        resolved_on: string | null
        status: string
        title: string
        warranty_id: string | null
      }>
      card_checkouts: Table<{
        account: string
        asked: number | null
        connection_fee: number
        created_at: string
        disputed: number
        gone_back: number
        id: string
        introduction: string | null
        invoice_id: string | null
        is_strangers: boolean
        number: string | null
        owner: string | null
        payment_id: string | null
        received: number | null
        refunded: number
        reward: number
      }>
      change_orders: Table<{
        amount: number | null
        billed_amount: number | null
        created_at: string
        created_by: string | null
        customer_name: string | null
        decided_at: string | null
        description: string | null
        employer: string
        est_hours: number | null
        est_materials: string | null
        id: string
        job_id: string | null
        photos: string[] | null
        requested_by: string | null
        share_token: string | null
        signed_at: string | null
        signer_name: string | null
        status: string
        title: string
        work_stalled: boolean | null
      }>
      chat_channels: Table<{
        employer: string | null
        id: string
        job_id: string | null
        name: string | null
        type: string
      }>
      chat_members: Table<{
        channel_id: string
        last_read_at: string | null
        user_id: string
      }>
      chat_messages: Table<{
        body: string | null
        channel_id: string
        created_at: string
        deleted_at: string | null
        edited_at: string | null
        id: string
        media_url: string | null
        sender: string
        written_at: string | null
      }>
      client_referrals: Table<{
        code: string | null
        created_at: string
        credited_at: string | null
        id: number
        referred_client_id: string
        referrer_client_id: string
      }>
      client_settings: Table<{
        accent_color: string | null
        address: string | null
        allow_worker_referrals: boolean | null
        auto_lunch: boolean | null
        auto_lunch_deduct_min: number | null
        auto_lunch_threshold_min: number | null
        brand_color: string | null
        brand_logo_align: string | null
        brand_logo_url: string | null
        brand_name: string | null
        business_name: string | null
        city: string | null
        client_id: string
        contact_email: string | null
        contact_phone: string | null
        country: string | null
        currency: string | null
        custom_taxes: Json | null
        date_format: string | null
        default_labor_markup: number | null
        default_notes: string | null
        default_pay_url: string | null
        default_tax_pct: number | null
        default_tc: string | null
        default_terms: string | null
        earlier_rules: Json | null
        estimate_prefix: string | null
        expense_categories: string[] | null
        geofence_radius_m: number | null
        gst_number: string | null
        gst_rate: number | null
        hidden_modules: string[] | null
        home_share_enabled: boolean | null
        industry_pack: string | null
        intake_token: string | null
        invoice_prefix: string | null
        lock_date: string | null
        logo_url: string | null
        marketplace_cities: string[] | null
        marketplace_city: string | null
        marketplace_country: string | null
        marketplace_email_jobs: boolean | null
        marketplace_region: string | null
        marketplace_trades: string[] | null
        mileage_rate: number | null
        next_estimate_no: number | null
        next_invoice_no: number | null
        next_po_no: number | null
        ot_daily_double: number | null
        ot_daily_reg: number | null
        ot_enabled: boolean | null
        pay_instructions: string | null
        payment_terms: Json | null
        payroll_warehouse_from: string | null
        postal_code: string | null
        primary_trade: string | null
        province: string | null
        pst_rate: number | null
        referral_code: string | null
        referred_by_code: string | null
        reminder_days: number | null
        reminders_enabled: boolean | null
        report_show_travel: boolean | null
        service_areas: string[] | null
        stripe_account_id: string | null
        stripe_charges_enabled: boolean | null
        tagline: string | null
        time_zone: string | null
        trade_mode: string | null
        updated_at: string | null
        worker_can_invoice: boolean | null
      }>
      cohort_targets: Table<{
        business: string | null
        city: string | null
        client_id: string | null
        contacted_at: string | null
        created_at: string
        demo_at: string | null
        email: string | null
        id: string
        lost_reason: string | null
        name: string | null
        note: string | null
        phone: string | null
        region: string | null
        source: string | null
        status: string
        trade: string | null
      }>
      connection_fee_schedules: Table<{
        cashout_min: number
        cooling_days: number
        enabled: boolean
        fee_cap: number
        note: string | null
        published_at: string
        published_by: string | null
        terms_version: string
        tiers: Json
        version: number
        window_days: number
      }>
      contractor_labour_signals: Table<{
        client_id: string
        gap_cost: string | null
        gap_frequency: string | null
        last_gap: string | null
        notes: string | null
        trade: string | null
        updated_at: string | null
      }>
      cost_requests: Table<{
        amount: number
        created_at: string
        decided_at: string | null
        decided_by: string | null
        employer: string
        expense_id: string | null
        id: string
        job_id: string
        movement_id: string | null
        note: string | null
        receipt: string | null
        status: string
        vendor: string | null
      }>
      crew_service_visits: Table<{
        checklist: Json | null
        completed_at: string | null
        employer: string | null
        id: string | null
        lat: number | null
        lng: number | null
        moved_to: string | null
        notes: string | null
        photo: string | null
        photo_before: string | null
        schedule_id: string | null
        start_lat: number | null
        start_lng: number | null
        started_at: string | null
        status: string | null
        visit_date: string | null
        worker: string | null
      }>
      crew_work_orders: Table<{
        client_name: string | null
        client_read: Json | null
        client_signature: string | null
        client_signed_at: string | null
        completed_at: string | null
        created_at: string | null
        created_by: string | null
        customer_id: string | null
        customer_name: string | null
        decided_at: string | null
        decided_by_name: string | null
        employer: string | null
        from_office: boolean | null
        id: string | null
        job_id: string | null
        line_items: Json | null
        note: string | null
        photo: string | null
        photo_after: string | null
        photo_path: string | null
        photos: Json | null
        status: string | null
        title: string | null
      }>
      customers: Table<{
        address: string | null
        city: string | null
        company: string | null
        country: string | null
        created_at: string
        credit_limit: number | null
        currency: string | null
        customer_ref: string | null
        customer_type: string | null
        email: string | null
        email_from: string | null
        first_name: string | null
        gst_number: string | null
        id: string
        industry: string | null
        job_title: string | null
        language: string | null
        last_name: string | null
        mobile: string | null
        name: string
        name_since: string | null
        notes: string | null
        opening_balance: number | null
        owner: string
        payment_method: string | null
        payment_terms: string | null
        phone: string | null
        portal_token: string | null
        postal_code: string | null
        province: string | null
        salutation: string | null
        ship_address: string | null
        ship_city: string | null
        ship_country: string | null
        ship_postal: string | null
        ship_province: string | null
        sms_consent: boolean | null
        sms_consent_at: string | null
        source: string | null
        tax_exempt: boolean | null
        website: string | null
      }>
      deliveries: Table<{
        address: string | null
        created_at: string
        customer_id: string | null
        customer_name: string | null
        delivered_at: string | null
        dest_lat: number | null
        dest_lng: number | null
        dest_type: string
        dispatched_at: string | null
        driver_staff_id: string | null
        employer: string
        failed_reason: string | null
        id: string
        job_id: string | null
        notes: string | null
        proof_note: string | null
        proof_photo: string | null
        proof_required: string | null
        proof_signature: string | null
        ref: string
        source_location_id: string
        status: string
      }>
      delivery_items: Table<{
        delivery_id: string
        id: string
        line_no: number
        material_id: string
        packed: boolean
        picked_qty: number
        qty: number
        short_by: string | null
        short_from_qty: number | null
        short_reason: string | null
      }>
      document_shares: Table<{
        created_by: string | null
        doc_id: string | null
        doc_number: string | null
        doc_type: string
        id: string
        owner: string
        recipient_email: string | null
        recipient_name: string | null
        share_token: string | null
        shared_at: string
        view_count: number
        viewed_at: string | null
      }>
      equipment: Table<{
        assigned_job: string | null
        assigned_to: string | null
        category: string | null
        created_by: string | null
        employer: string
        id: string
        identifier: string | null
        location: string | null
        name: string
        next_service: string | null
        notes: string | null
        photo: string | null
        purchase_cost: number | null
        status: string
      }>
      equipment_log: Table<{
        action: string
        at: string
        by_uid: string | null
        employer: string
        equipment_id: string
        id: string
        job_id: string | null
        note: string | null
        worker: string | null
      }>
      estimates: Table<{
        adjustment: number | null
        amount: number | null
        category_line: string | null
        chosen_option: number | null
        classified_by: string | null
        converted_invoice: string | null
        created_at: string
        customer_address: string | null
        customer_email: string | null
        customer_id: string | null
        customer_name: string | null
        customer_notes: string | null
        customer_phone: string | null
        deposit_billed: number | null
        deposit_pct: number | null
        discount_amount: number | null
        discount_pct: number | null
        gst_amount: number | null
        gst_pct: number | null
        id: string
        issued_on: string | null
        job_id: string | null
        line_items: Json | null
        number: string | null
        options: Json | null
        owner: string
        photos: Json
        responded_at: string | null
        response: string | null
        response_amount: number | null
        response_name: string | null
        response_read: Json | null
        response_signature: string | null
        sent_at: string | null
        share_token: string | null
        shipping: number | null
        status: string | null
        sub_total: number | null
        subject: string | null
        tax_2_amount: number | null
        tax_2_name: string | null
        tax_2_pct: number | null
        tax_name: string | null
        tax_total: number | null
        terms: string | null
        terms_conditions: string | null
        trade_key: string | null
        trade_service_id: string | null
        valid_until: string | null
        working_option: number | null
      }>
      expenses: Table<{
        amount: number
        approved: boolean | null
        billable: boolean | null
        billed: boolean
        billed_invoice: string | null
        category: string | null
        client_id: string
        created_at: string
        created_by: string | null
        customer_id: string | null
        customer_name: string | null
        edited_at: string | null
        edited_by: string | null
        id: string
        job_id: string | null
        note: string | null
        paid_by: string | null
        purchase_order_id: string | null
        receipt_data: string | null
        receipt_path: string | null
        reimbursed_at: string | null
        spent_on: string
        tax_amount: number | null
        vendor: string | null
      }>
      flha: Table<{
        assessment_date: string | null
        control_measures: string | null
        created_at: string
        created_by: string
        employer: string
        gps_lat: number | null
        gps_lng: number | null
        id: string
        job_id: string | null
        risks: string[] | null
        site_label: string | null
        status: string
        submitted_at: string | null
        submitted_by: string | null
      }>
      flha_ack: Table<{
        employer: string
        flha_id: string
        read_at: string | null
        signature: string | null
        signed_at: string | null
        worker: string
      }>
      global_skus: Table<{
        barcode: string
        category: string | null
        id: string
        name: string
      }>
      growth_excluded_tenants: Table<{
        client_id: string
        created_at: string
        reason: string | null
      }>
      home_links: Table<{
        client_id: string
        created_at: string
        customer_id: string | null
        homeowner_id: string
        id: string
      }>
      homeowner_connection_acceptances: Table<{
        accepted_at: string
        accepted_by: string | null
        client_id: string
        fee_schedule_version: number
        id: string
        metadata: Json | null
        terms_version: string
        withdrawn_at: string | null
      }>
      homeowner_link_opens: Table<{
        code: string
        created_at: string
        id: number
      }>
      homeowner_payouts: Table<{
        amount: number
        created_at: string
        id: string
        method: string | null
        recorded_by: string | null
        reference: string | null
        referrer_id: string
      }>
      homeowner_referrals: Table<{
        contractor_email: string | null
        contractor_name: string | null
        id: string
        linked_at: string | null
        linked_client_id: string | null
        logged_at: string | null
        note: string | null
        referrer_id: string
      }>
      homeowner_referrers: Table<{
        code: string
        created_at: string
        email: string | null
        id: string
        name: string | null
        payout_email: string | null
        payout_method: string | null
      }>
      homeowner_rewards: Table<{
        amount: number
        available_at: string
        id: string
        ledger_id: string
        payout_id: string | null
        referrer_id: string
      }>
      incidents: Table<{
        category: string | null
        corrective_action: string | null
        description: string | null
        employer: string
        id: string
        job_id: string | null
        kind: string | null
        lost_time: boolean | null
        occurred_at: string | null
        photo: string | null
        reported_by: string | null
        resolved_at: string | null
        severity: string | null
        status: string
        worker: string | null
      }>
      invoice_payments: Table<{
        amount: number
        balance_after: number | null
        connection_fee: number | null
        created_at: string
        id: string
        invoice_amount: number | null
        invoice_id: string
        method: string | null
        note: string | null
        owner: string
        paid_on: string | null
        recorded_by: string | null
        returned_of: string | null
      }>
      invoices: Table<{
        adjustment: number | null
        amount: number
        amount_paid: number
        attachments: Json | null
        category_line: string | null
        classified_by: string | null
        created_at: string
        customer_address: string | null
        customer_email: string | null
        customer_id: string | null
        customer_name: string | null
        customer_notes: string | null
        customer_phone: string | null
        description: string | null
        discount_amount: number | null
        discount_pct: number | null
        due_on: string | null
        gst_amount: number | null
        gst_pct: number | null
        id: string
        issued_on: string | null
        job_id: string | null
        less_billed: number | null
        line_items: Json
        marked_on: string | null
        not_owed: number
        number: string | null
        order_number: string | null
        owner: string
        paid_on: string | null
        pay_url: string | null
        payment_method: string | null
        recurring_id: string | null
        recurring_period: string | null
        reminded_at: string | null
        salesperson: string | null
        seen_to: number
        sent_at: string | null
        share_token: string | null
        shipping: number | null
        status: string
        sub_total: number | null
        subject: string | null
        tax_2_amount: number | null
        tax_2_name: string | null
        tax_2_pct: number | null
        tax_name: string | null
        tax_total: number | null
        terms: string | null
        terms_conditions: string | null
        trade_key: string | null
        trade_service_id: string | null
      }>
      items: Table<{
        bundle_items: Json | null
        category: string | null
        cost_price: number | null
        description: string | null
        id: string
        is_active: boolean | null
        is_gst_eligible: boolean | null
        is_pst_eligible: boolean | null
        item_type: string | null
        material_id: string | null
        name: string
        owner: string
        rate: number | null
        sku: string | null
        tax_mode: string | null
        tax_pct: number | null
        track_inventory: boolean | null
        unit: string | null
      }>
      job_crew: Table<{
        employer: string
        id: string
        job_id: string
        worker: string
      }>
      job_days: Table<{
        arrived_at: string | null
        client_confirmed_at: string | null
        client_confirmed_by: string | null
        crew: string[]
        employer: string
        en_route_at: string | null
        en_route_eta_min: number | null
        id: string
        job_id: string
        lead_worker: string | null
        photo_after: string | null
        photo_before: string | null
        report: Json | null
        report_at: string | null
        report_by: string | null
        scheduled_date: string | null
        work_done_at: string | null
      }>
      jobs: Table<{
        active: boolean
        address: string | null
        arrived_at: string | null
        assigned_to: string | null
        began_as_visit: boolean | null
        budget_by_code: Json | null
        budget_hours: number | null
        classified_by: string | null
        client_confirmed_at: string | null
        client_confirmed_by: string | null
        closed: boolean | null
        contract_value: number | null
        created_at: string
        customer_id: string | null
        customer_name: string | null
        drawn_amount: number | null
        employer: string
        en_route_at: string | null
        en_route_eta_min: number | null
        geofence_radius_m: number | null
        homeowner_code: string | null
        id: string
        lat: number | null
        lead_worker: string | null
        lng: number | null
        name: string
        notes: string | null
        open_since: string
        phase: number | null
        photo_after: string | null
        photo_before: string | null
        progress: number | null
        progress_token: string | null
        report: Json | null
        report_at: string | null
        report_by: string | null
        required_specialties: string[] | null
        schedule_ack_at: string | null
        schedule_ack_by: string | null
        scheduled_date: string | null
        scheduled_end_time: string | null
        scheduled_start_time: string | null
        source_connection_id: string | null
        source_estimate_id: string | null
        source_quote_id: string | null
        start_date: string | null
        status: string | null
        target_completion_date: string | null
        trade_key: string | null
        trade_service_id: string | null
        visit_no: string | null
        warranty_months: number | null
        warranty_start: string | null
        weekly_update_email: string | null
        work_done_at: string | null
      }>
      listed_tasks: Table<{
        actual_hours: number | null
        assigned_by: string | null
        budget_hours: number | null
        category: string | null
        client_email: string | null
        client_name: string | null
        client_notes: string | null
        completed_at: string | null
        completed_signed: boolean | null
        completion_notes: string | null
        created_at: string | null
        created_by: string | null
        description: string | null
        doc_name: string | null
        doc_path: string | null
        done_at: string | null
        done_by: string | null
        due_date: string | null
        employer: string | null
        has_photo_after: boolean | null
        has_photo_before: boolean | null
        id: string | null
        job_id: string | null
        location: string | null
        origin: string | null
        priority: string | null
        recurrence_rule: string | null
        required_specialty: string | null
        reviewed_at: string | null
        reviewed_by: string | null
        status: string | null
        steps: Json | null
        title: string | null
        worker: string | null
      }>
      marketplace_acceptances: Table<{
        accepted_at: string
        accepted_by: string | null
        client_id: string
        fee_schedule_version: number
        id: string
        metadata: Json | null
        terms_version: string
        withdrawn_at: string | null
      }>
      marketplace_connections: Table<{
        client_id: string
        created_at: string
        fee_amount: number
        fee_schedule_version: number | null
        fee_status: string
        id: string
        job_id: string
        outcome: string | null
        outcome_note: string | null
        paid_at: string | null
        paid_reference: string | null
        unlocked: boolean
        withdrawn_at: string | null
      }>
      marketplace_fee_schedules: Table<{
        bands: Json
        currency: string
        enabled: boolean
        note: string | null
        published_at: string
        published_by: string | null
        terms_version: string
        version: number
      }>
      marketplace_homeowners: Table<{
        created_at: string
        email: string | null
        id: string
        name: string | null
        phone: string | null
        verified_at: string | null
      }>
      marketplace_interests: Table<{
        client_id: string
        created_at: string
        job_id: string
        message: string | null
        quote_high: number | null
        quote_low: number | null
        withdrawn_at: string | null
      }>
      marketplace_job_matches: Table<{
        client_id: string
        job_id: string
        opened_at: string | null
      }>
      marketplace_jobs: Table<{
        address: string | null
        budget_band: string | null
        city: string | null
        country: string | null
        created_at: string
        details: string | null
        expires_at: string | null
        fixture: string | null
        homeowner_id: string
        id: string
        issue_other: string | null
        issues: Json | null
        link: string | null
        photos: string[] | null
        postal: string | null
        preferred_date: string | null
        region: string | null
        service_id: string | null
        status: string
        timing: string | null
        title: string
        trade_key: string
      }>
      marketplace_messages: Table<{
        body: string
        connection_id: string
        created_at: string
        id: string
        sender: string
      }>
      marketplace_outbox: Table<{
        attempts: number
        client_id: string | null
        created_at: string
        error: string | null
        event: string
        id: string
        job_id: string | null
        mail: number | null
        payload: Json | null
        status: string
        to_email: string
      }>
      marketplace_services: Table<{
        client_id: string
        service_id: string
      }>
      marketplace_trades: Table<{
        active: boolean
        key: string
        label_en: string
        label_fr: string | null
        pack: string | null
        sort: number | null
      }>
      materials: Table<{
        active: boolean
        avg_cost: number | null
        barcode: string | null
        category: string | null
        employer: string
        id: string
        name: string
        preferred_supplier_id: string | null
        qty_on_hand: number
        reorder_level: number | null
        unit: string | null
      }>
      message_replies: Table<{
        author_id: string
        body: string
        created_at: string
        from_admin: boolean
        id: string
        message_id: string
      }>
      messages: Table<{
        body: string | null
        client_id: string | null
        created_at: string
        email: string | null
        from_admin: boolean
        id: string
        name: string | null
        status: string
        subject: string | null
        type: string
      }>
      mileage_logs: Table<{
        amount: number | null
        employer: string
        from_label: string | null
        id: string
        job_id: string | null
        km: number
        log_date: string
        purpose: string | null
        reimbursed_at: string | null
        to_label: string | null
        worker: string
      }>
      notifications: Table<{
        body: string | null
        created_at: string
        id: string
        link: string | null
        message_id: string | null
        read_at: string | null
        recipient: string
        title: string
      }>
      owner_accounts: Table<{
        client_id: string
        owner_user: string
      }>
      page_views: Table<{
        day: string
        page: string
        visitor: string
      }>
      pay_records: Table<{
        created_at: string
        employer: string
        id: string
        worker: string | null
      }>
      payroll_runs: Table<{
        created_at: string
        employer: string
        id: string
      }>
      permits: Table<{
        authority: string | null
        created_at: string
        created_by: string | null
        employer: string
        expiry_date: string | null
        id: string
        issued_date: string | null
        job_id: string | null
        permit_number: string | null
        permit_type: string | null
        pulled_by: string | null
        status: string
      }>
      profiles: Table<{
        active: boolean | null
        address: string | null
        avatar_url: string | null
        bill_rate: number | null
        business: string | null
        capacity_hours: number | null
        cert_expiry: string | null
        cert_no: string | null
        certifications: string | null
        country: string | null
        created_at: string
        dob: string | null
        earlier_pay: Json
        email: string | null
        emergency_name: string | null
        emergency_phone: string | null
        employer: string | null
        employment_status: string | null
        employment_type: string | null
        first_name: string | null
        full_name: string | null
        hire_date: string | null
        id: string
        is_agency: boolean
        is_apprentice: boolean | null
        is_journeyman: boolean | null
        is_lead: boolean | null
        is_master: boolean | null
        job_title: string | null
        language: string | null
        last_name: string | null
        left_on: string | null
        left_with: string | null
        level: string | null
        license_expiry: string | null
        license_no: string | null
        managed: boolean | null
        mentor_id: string | null
        other_pay: Json
        overtime_eligible: boolean | null
        pay_adjustments: Json | null
        pay_cadence: string | null
        pay_rate: number | null
        pay_type: string | null
        phone: string | null
        resume_path: string | null
        review_status: string | null
        reviewed_at: string | null
        role: string | null
        salary_amount: number | null
        salary_basis: string | null
        sms_consent: boolean | null
        staff_role: string | null
        supervisor: string | null
        ticket_number: string | null
        trade: string | null
        worker_notes: string | null
      }>
      project_docs: Table<{
        created_at: string
        employer: string
        file_name: string | null
        file_path: string | null
        id: string
        job_id: string
        kind: string
        note: string | null
        title: string | null
      }>
      punch_items: Table<{
        assigned_to: string | null
        created_at: string
        description: string | null
        done_at: string | null
        done_by: string | null
        done_photo: string | null
        employer: string
        id: string
        job_id: string
        reviewed_at: string | null
        reviewed_by: string | null
        status: string
        title: string
      }>
      purchase_order_lines: Table<{
        arrivals: Json
        confirmed_at: string | null
        confirmed_qty: number | null
        confirmed_unit_cost: number | null
        created_at: string
        employer: string
        fulfilment: string | null
        id: string
        item_no: number | null
        material_id: string | null
        name: string
        place: number
        po_id: string
        qty: number
        qty_received: number
        unit: string | null
        unit_cost: number
      }>
      purchase_orders: Table<{
        amount: number | null
        created_at: string
        created_by: string | null
        decided_at: string | null
        decided_by_name: string | null
        description: string | null
        employer: string
        expected_date: string | null
        expense_id: string | null
        id: string
        items: Json | null
        job_id: string | null
        last_sent: string | null
        notes: string | null
        ordered_at: string | null
        po_number: string | null
        receipt_path: string | null
        received_at: string | null
        sent_items: Json | null
        sent_vendor: string | null
        site_received_at: string | null
        status: string
        supplier_id: string | null
        vendor: string | null
        version: number
      }>
      push_subscriptions: Table<{
        auth: string
        endpoint: string
        p256dh: string
        saved_at: string
        user_agent: string | null
        user_id: string
      }>
      quote_requests: Table<{
        address: string | null
        created_at: string
        customer_name: string
        email: string
        from_home_file: boolean
        homeowner_code: string | null
        id: string
        message: string | null
        owner: string
        phone: string | null
        service: string
        status: string
        trade_key: string | null
        trade_service_id: string | null
      }>
      rate_cards: Table<{
        created_at: string
        employer: string
        id: string
        level: string
        rate: number
        trade: string | null
      }>
      recurring_invoices: Table<{
        active: boolean
        amount: number | null
        category: string | null
        created_at: string
        customer_id: string | null
        customer_name: string | null
        frequency: string | null
        gst_pct: number | null
        id: string
        last_created: string | null
        line_items: Json | null
        next_run: string | null
        owner: string
        pst_pct: number | null
        run_day: number | null
        subject: string | null
      }>
      referral_clicks: Table<{
        code: string
        created_at: string
        id: number
        path: string | null
        source: string | null
      }>
      reports: Table<{
        created_at: string
        file_path: string | null
        file_url: string | null
        id: string
        owner: string
        period: string | null
        title: string
      }>
      reviews: Table<{
        city: string | null
        company: string | null
        created_at: string
        email: string | null
        featured: boolean
        id: string
        name: string | null
        quote: string | null
        rating: number | null
        reviewed_at: string | null
        reviewed_by: string | null
        status: string | null
        trade: string | null
      }>
      safety_ack: Table<{
        employer: string
        ppe_confirmed: boolean | null
        read_at: string | null
        safety_item: string
        signature: string | null
        signed_at: string | null
        worker: string
      }>
      safety_checkins: Table<{
        alarmed_at: string | null
        due_at: string
        employer: string
        ended_at: string | null
        id: string
        interval_min: number | null
        last_ok_at: string | null
        lat: number | null
        lng: number | null
        started_at: string
        status: string
        taken_at: string | null
        taken_by: string | null
        worker: string
      }>
      safety_items: Table<{
        actions: string | null
        active: boolean
        body: string | null
        created_at: string
        employer: string
        hazards: string | null
        id: string
        job_id: string | null
        kind: string | null
        ppe: string[] | null
        presented_by: string | null
        status: string | null
        submitted_at: string | null
        submitted_by: string | null
        title: string
        topic_date: string | null
      }>
      sales_receipts: Table<{
        amount: number
        customer_id: string | null
        customer_name: string | null
        gst_amount: number | null
        gst_pct: number | null
        id: string
        method: string | null
        note: string | null
        number: string | null
        owner: string
        pst_pct: number | null
        received_on: string | null
        source_invoice_id: string | null
        sub_total: number | null
        tax_2_amount: number | null
        tax_mode: string | null
      }>
      scan_log: Table<{
        barcode: string
        created_at: string
        employer: string
        id: string
        matched: boolean
        scanned_by: string | null
      }>
      service_schedules: Table<{
        active: boolean
        address: string | null
        auto_invoice: boolean
        bill_period: string | null
        created_at: string
        customer_id: string | null
        customer_name: string
        day_of_month: number | null
        employer: string
        frequency: string
        id: string
        lat: number | null
        lng: number | null
        notes: string | null
        open_since: string
        price: number | null
        source_estimate_id: string | null
        start_date: string | null
        title: string | null
        unlisted: string[]
        weekday: number | null
        worker: string | null
      }>
      service_visits: Table<{
        billed_by_hand: boolean
        checklist: Json | null
        completed_at: string | null
        employer: string
        id: string
        invoiced: boolean
        lat: number | null
        lng: number | null
        moved_to: string | null
        notes: string | null
        photo: string | null
        photo_before: string | null
        price: number | null
        schedule_id: string
        start_lat: number | null
        start_lng: number | null
        started_at: string | null
        status: string
        visit_date: string
        worker: string | null
      }>
      site_content: Table<{
        key: string
        updated_at: string | null
        updated_by: string | null
        value: string | null
      }>
      site_logs: Table<{
        change_request: boolean | null
        created_by: string | null
        delay_detail: string | null
        delays: string | null
        employer: string | null
        hazards: string | null
        id: string
        incident_detail: string | null
        inspection_passed: boolean | null
        job_id: string | null
        labor: Json | null
        log_date: string | null
        material_delay: boolean | null
        photos: string[] | null
        safety_incident: boolean | null
        source: string | null
        weather: string | null
        work_done: string | null
      }>
      specialist_endorsements: Table<{
        employer_id: string
        expiry_date: string | null
        id: string
        is_verified: boolean | null
        profile_id: string
        ticket_number: string | null
        type: string
      }>
      staff_invites: Table<{
        answer: string | null
        created_at: string
        email: string
        employer: string
        id: string
        staff_role: string
      }>
      stock_levels: Table<{
        employer: string
        location_id: string
        material_id: string
        on_hand: number
      }>
      stock_locations: Table<{
        created_at: string
        employer: string
        id: string
        job_id: string | null
        kind: string
        lat: number | null
        lng: number | null
        name: string
      }>
      stock_movements: Table<{
        created_at: string
        created_by: string | null
        delta: number
        employer: string
        id: string
        job_id: string | null
        kind: string
        location_id: string | null
        material_id: string
        note: string | null
        reviewed_at: string | null
        reviewed_by: string | null
        to_location_id: string | null
        unit_cost: number | null
      }>
      submittals: Table<{
        created_at: string
        employer: string
        id: string
        job_id: string
        spec_section: string | null
        status: string
        title: string
      }>
      subscription_events: Table<{
        amount: number | null
        at: string
        client_id: string
        free: boolean
        id: string
        kind: string
        plan: string | null
        price: number | null
        rate: number
        settled: boolean
        subscription: string
        until: string | null
      }>
      subscriptions: Table<{
        churn_reason: string | null
        status: string
        updated_at: string
        user_id: string
      }>
      suppliers: Table<{
        account_number: string | null
        active: boolean
        email: string | null
        employer: string
        id: string
        name: string
        phone: string | null
      }>
      tenant_activity_log: Table<{
        actor_name: string | null
        actor_role: string | null
        created_at: string
        description: string | null
        id: number
        module: string | null
        tenant_id: string | null
      }>
      time_entries: Table<{
        active_break_start: string | null
        approved: boolean
        approved_at: string | null
        approved_by: string | null
        attest_signature: string | null
        attested_at: string | null
        billed: boolean
        billed_invoice: string | null
        breaks: Json | null
        breaks_taken: boolean | null
        clock_in: string
        clock_out: string | null
        correction_notes: string | null
        cost_category: string | null
        cut_off: string | null
        edited_at: string | null
        edited_by: string | null
        employer: string | null
        flagged_for_end: boolean
        flagged_review: boolean | null
        geo_distance: number | null
        geo_flag: boolean | null
        hours_accurate: boolean | null
        id: string
        in_lat: number | null
        in_lng: number | null
        injured: boolean | null
        job_id: string | null
        note: string | null
        out_lat: number | null
        out_lng: number | null
        punched_breaks: Json | null
        punched_until: string | null
        task_id: string | null
        task_notes: string | null
        unsigned_at: string | null
        worked_as: string | null
        worker: string
        worker_added: boolean
      }>
      trade_services: Table<{
        active: boolean
        client_id: string | null
        id: string
        key: string
        label_en: string
        label_fr: string | null
        sort: number | null
        trade_key: string
      }>
      vertical_change_requests: Table<{
        client_id: string
        created_at: string
        decided_at: string | null
        from_pack: string | null
        id: string
        note: string | null
        requester_id: string | null
        status: string
        to_pack: string
      }>
      warehouse_shifts: Table<{
        clock_in: string
        clock_out: string | null
        employer: string
        forgotten: boolean
        id: string
        in_lat: number | null
        in_lng: number | null
        location_id: string | null
        off_site: boolean
        out_lat: number | null
        out_lng: number | null
        payroll_action: string | null
        payroll_note: string | null
        person_id: string | null
        staff_id: string
        worked_as: string | null
      }>
      warehouse_staff: Table<{
        active: boolean
        employer: string
        id: string
        location_id: string | null
        name: string
        pay_rate: number | null
        role: string
        user_id: string | null
      }>
      warranties: Table<{
        category_line: string | null
        coverage: string | null
        created_at: string
        created_by: string | null
        customer_id: string | null
        customer_name: string | null
        employer: string
        expiry_date: string | null
        id: string
        item: string
        job_id: string | null
        start_date: string | null
        status: string
        terms: string | null
        trade_key: string | null
        trade_service_id: string | null
      }>
      webhook_events: Table<{
        created_at: string
        detail: string | null
        event: string | null
        id: number
        source: string | null
        status: string | null
        type: string | null
      }>
      work_orders: Table<{
        client_name: string | null
        client_read: Json | null
        client_signature: string | null
        client_signed_at: string | null
        completed_at: string | null
        created_at: string
        created_by: string | null
        customer_id: string | null
        customer_name: string | null
        decided_at: string | null
        decided_by_name: string | null
        employer: string
        id: string
        job_id: string | null
        line_items: Json
        lines_version: number
        made_from: Json | null
        note: string | null
        photo: string | null
        photo_after: string | null
        photo_path: string | null
        photos: Json | null
        source_estimate_id: string | null
        status: string
        title: string | null
      }>
      worker_certs: Table<{
        employer: string
        expires_on: string | null
        id: string
        issued_on: string | null
        name: string
        number: string | null
        photo: string | null
        worker: string
      }>
      worker_invites: Table<{
        answer: string | null
        created_at: string
        email: string
        employer: string
        id: string
        level: string | null
        pay_rate: number | null
        person: string | null
        trade: string | null
      }>
      worker_payments: Table<{
        amount: number
        created_at: string | null
        deducted: number
        employer: string
        fixed_share: number
        id: string
        method: string | null
        note: string | null
        paid_on: string | null
        period_end: string | null
        period_start: string | null
        recorded_by: string | null
        return_confirmed_at: string | null
        return_reason: string | null
        return_requested_at: string | null
        void_reason: string | null
        voided: boolean
        voided_at: string | null
        voided_by: string | null
        worker: string
        worker_confirmed_at: string | null
      }>
      worker_tasks: Table<{
        actual_hours: number | null
        assigned_by: string | null
        budget_hours: number | null
        category: string | null
        client_email: string | null
        client_name: string | null
        client_notes: string | null
        completed_at: string | null
        completed_signed: boolean | null
        completion_notes: string | null
        created_at: string
        created_by: string | null
        description: string | null
        doc_name: string | null
        doc_path: string | null
        done_at: string | null
        done_by: string | null
        due_date: string | null
        employer: string
        id: string
        job_id: string | null
        last_done: string | null
        location: string | null
        origin: string | null
        photo_after: string | null
        photo_before: string | null
        priority: string | null
        recurrence_rule: string | null
        request_token: string | null
        required_specialty: string | null
        reviewed_at: string | null
        reviewed_by: string | null
        schedule_id: string | null
        status: string
        steps: Json | null
        title: string
        visit_date: string | null
        worker: string | null
      }>
    }
    Views: { [name: string]: never }
    Functions: {
      accept_affiliate_agreement: { Args: { p_version: string | null }; Returns: boolean | null }
      accept_homeowner_connections: { Args: { p_metadata: Json | null }; Returns: undefined }
      accept_marketplace_terms: { Args: { p_metadata: Json | null }; Returns: undefined }
      add_lead_as_customer: { Args: { p_request: string | null; p_customer?: string | null }; Returns: boolean | null }
      add_trade_service: { Args: { p_trade: string | null; p_label: string | null }; Returns: Json }
      add_visit_tasks: { Args: { p_business: string | null }; Returns: number | null }
      admin_acquisition_overview: { Args: Record<PropertyKey, never>; Returns: Json }
      admin_affiliate_counts: { Args: Record<PropertyKey, never>; Returns: Json }
      admin_affiliate_funnel: { Args: Record<PropertyKey, never>; Returns: Json }
      admin_affiliate_referrals: { Args: { p_affiliate: string | null }; Returns: Json }
      admin_agents: { Args: Record<PropertyKey, never>; Returns: Json }
      admin_close_marketplace_job: { Args: { p_job: string | null; p_reason: string | null }; Returns: undefined }
      admin_cohort_board: { Args: Record<PropertyKey, never>; Returns: Json }
      admin_cohort_upsert: { Args: { p: Json | null }; Returns: string | null }
      admin_credit_client_referral: { Args: { p_referral_id: number | null }; Returns: undefined }
      admin_cron_health: { Args: Record<PropertyKey, never>; Returns: ({ jobname: string | null; schedule: string | null; active: boolean | null; last_start: string | null; last_status: string | null; last_msg: string | null })[] }
      admin_decide_agent_promotion: { Args: { p_id: string | null; p_approve: boolean | null; p_note?: string | null }; Returns: undefined }
      admin_decide_vertical_change: { Args: { p_id: string | null; p_approve: boolean | null; p_note?: string | null }; Returns: undefined }
      admin_growth_metrics: { Args: Record<PropertyKey, never>; Returns: Json }
      admin_home_overview: { Args: Record<PropertyKey, never>; Returns: Json }
      admin_homeowner_referral_counts: { Args: Record<PropertyKey, never>; Returns: Json }
      admin_list_acquisition_ledger: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      admin_list_affiliate_applications: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      admin_list_affiliate_balances: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      admin_list_affiliate_kyc: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      admin_list_affiliate_message_threads: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      admin_list_affiliate_status: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      admin_list_agency_applications: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      admin_list_agency_kyc: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      admin_list_agent_promotions: { Args: Record<PropertyKey, never>; Returns: ({ id: string; created_at: string | null; affiliate_code: string | null; note: string | null; status: string | null })[] }
      admin_list_client_referrals: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      admin_list_homeowner_balances: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      admin_list_homeowner_referrals: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      admin_list_labour_signals: { Args: Record<PropertyKey, never>; Returns: Json }
      admin_list_vertical_requests: { Args: Record<PropertyKey, never>; Returns: Json }
      admin_mark_affiliate_paid: { Args: { p_affiliate_id: string | null; p_reference?: string | null; p_amount?: number | null; p_paid?: number | null; p_unverified?: boolean | null }; Returns: number | null }
      admin_mark_affiliate_thread_read: { Args: { p_affiliate_user_id: string | null }; Returns: undefined }
      admin_mark_homeowner_paid: { Args: { p_referrer: string | null; p_method: string | null; p_reference: string | null; p_force: boolean | null; p_amount?: number | null }; Returns: number | null }
      admin_mark_marketplace_fee_paid: { Args: { p_connection: string | null; p_reference: string | null }; Returns: undefined }
      admin_marketplace_outbox: { Args: { p_limit: number | null }; Returns: Json }
      admin_marketplace_outbox_redispatch: { Args: Record<PropertyKey, never>; Returns: number | null }
      admin_marketplace_overview: { Args: Record<PropertyKey, never>; Returns: Json }
      admin_marketplace_traffic: { Args: Record<PropertyKey, never>; Returns: Json }
      admin_partners_waiting: { Args: Record<PropertyKey, never>; Returns: Json }
      admin_platform_kpis: { Args: Record<PropertyKey, never>; Returns: Json }
      admin_production_target: { Args: Record<PropertyKey, never>; Returns: Json }
      admin_remove_agent: { Args: { p_agent: string | null; p_unlink: boolean | null }; Returns: undefined }
      admin_send_owner_digest: { Args: Record<PropertyKey, never>; Returns: number | null }
      admin_set_affiliate_active: { Args: { p_affiliate_id: string | null; p_active: boolean | null }; Returns: undefined }
      admin_set_client_vertical: { Args: { p_client: string | null; p_pack: string | null }; Returns: undefined }
      admin_set_connection_fee_schedule: { Args: { p_enabled: boolean | null; p_tiers: Json | null; p_fee_cap: number | null; p_window_days: number | null; p_cooling_days: number | null; p_cashout_min: number | null; p_terms_version: string | null; p_note: string | null }; Returns: number | null }
      admin_set_growth_exclusion: { Args: { p_client: string | null; p_excluded: boolean | null; p_reason?: string | null }; Returns: undefined }
      admin_set_marketplace_fee_schedule: { Args: { p_bands: Json | null; p_enabled: boolean | null; p_terms_version: string | null; p_note: string | null; p_currency: string | null }; Returns: number | null }
      admin_start: { Args: Record<PropertyKey, never>; Returns: Json }
      admin_unactivated_referrals: { Args: Record<PropertyKey, never>; Returns: Json }
      admin_write_to_affiliates: { Args: { p_broadcast: string | null; p_body: string | null; p_affiliates: string[] | null }; Returns: string[] | null }
      affiliate_mark_messages_read: { Args: Record<PropertyKey, never>; Returns: undefined }
      allocate_estimate_no: { Args: { p_owner: string | null }; Returns: Json }
      allocate_invoice_no: { Args: { p_owner: string | null }; Returns: Json }
      answer_incident: { Args: { p_incident: string | null; p_known: Json | null; p_change: Json | null }; Returns: Json }
      answer_invitation: { Args: { p_id: string | null; p_join: boolean | null }; Returns: Json }
      approve_time_entries: { Args: { p_ids?: string[] | null; p_shown?: Json | null; p_long?: boolean | null; p_note?: string | null }; Returns: number | null }
      attach_agency_referral: { Args: { p_code: string | null }; Returns: boolean | null }
      attach_client_referral: { Args: { p_code: string | null; p_source?: string | null }; Returns: boolean | null }
      attach_homeowner_referral: { Args: { p_code: string | null; p_source?: string | null }; Returns: boolean | null }
      attach_referral: { Args: { p_code: string | null; p_source?: string | null }; Returns: boolean | null }
      awaits_confirmation: { Args: { p_email: string | null }; Returns: boolean | null }
      batch_decide_cost_requests: { Args: { p_ids: string[] | null; p_approve: boolean | null; p_spent_on?: string | null }; Returns: string | null }
      bill_callback: { Args: { p_callback: string | null; p_invoice: string | null; p_line: string | null; p_amount: number | null; p_customer?: string | null }; Returns: string | null }
      bill_change_order: { Args: { p_change_order: string | null; p_invoice: string | null; p_shown?: number | null }; Returns: Json }
      bill_estimate_deposit: { Args: { p_estimate: string | null; p_pct: number | null; p_invoice?: string | null; p_shown?: number | null }; Returns: Json }
      bill_job: { Args: { p_job: string | null; p_invoice: string | null }; Returns: Json }
      bill_visits: { Args: { p_invoice: Json | null; p_visits: string[] | null; p_shown?: number | null }; Returns: Json }
      bill_work: { Args: { p_invoice: Json | null; p_time: Json | null; p_expenses: Json | null }; Returns: boolean | null }
      budgeted_jobs: { Args: { p_employer: string | null }; Returns: Json }
      business_report: { Args: { p_owner: string | null; p_from: string | null; p_to: string | null; p_today: string | null }; Returns: Json }
      business_setup_bypass: { Args: { p_note: string | null }; Returns: undefined }
      business_setup_start: { Args: { p_lang: string | null }; Returns: undefined }
      business_setup_state: { Args: Record<PropertyKey, never>; Returns: Json }
      business_today: { Args: { p_business: string | null; p_today: string | null }; Returns: Json }
      chat_delete_message: { Args: { p_id: string | null }; Returns: undefined }
      chat_dm_candidates: { Args: Record<PropertyKey, never>; Returns: ({ id: string; name: string | null; role: string | null })[] }
      chat_edit_message: { Args: { p_id: string | null; p_body: string | null }; Returns: undefined }
      chat_ensure_announce: { Args: { p_emp: string | null }; Returns: string | null }
      chat_ensure_job_channel: { Args: { p_job: string | null }; Returns: string | null }
      chat_jobs: { Args: Record<PropertyKey, never>; Returns: ({ id: string; name: string | null })[] }
      chat_mark_read: { Args: { p_channel: string | null }; Returns: undefined }
      chat_my_overview: { Args: Record<PropertyKey, never>; Returns: ({ id: string; type: string | null; display_name: string | null; last_body: string | null; unread: number | null })[] }
      chat_send: { Args: { p_channel: string | null; p_body: string | null; p_media_url?: string | null; p_id?: string | null; p_at?: string | null }; Returns: undefined }
      chat_start: { Args: { p_business?: string | null }; Returns: Json }
      chat_start_dm: { Args: { p_other: string | null }; Returns: string | null }
      chat_thread: { Args: { p_channel: string | null; p_limit: number | null }; Returns: ({ id: string; sender: string | null; sender_name: string | null; body: string | null; media_url: string | null; created_at: string | null; edited_at: string | null; mine: boolean | null; written_at: string | null })[] }
      churn_survey_needed: { Args: Record<PropertyKey, never>; Returns: boolean | null }
      clock_in_staff: { Args: { p_staff: string | null; p_location?: string | null }; Returns: undefined }
      clock_out_staff: { Args: { p_staff: string | null }; Returns: undefined }
      co_public: { Args: { tok: string | null }; Returns: Json }
      co_sign: { Args: { tok: string | null; p_name: string | null; p_version?: string | null }; Returns: Json }
      command_center: { Args: { p_owner: string | null; p_today: string | null; p_since: string | null }; Returns: Json }
      confirm_direct_line: { Args: { p_line: string | null; p_qty: number | null; p_unit_cost?: number | null; p_id?: string | null; p_seen?: number | null }; Returns: undefined }
      connection_fee_schedule: { Args: Record<PropertyKey, never>; Returns: Json }
      console_start: { Args: { p_today: string | null }; Returns: Json }
      convert_estimate: { Args: { p_estimate: string | null; p_option: number | null; p_invoice: string | null; p_seen?: Json | null }; Returns: Json }
      convert_workorder_to_invoice: { Args: { p_wo_id: string | null; p_owner: string | null; p_customer: string | null; p_customer_id: string | null; p_subject: string | null; p_job_id: string | null; p_inv_items: Json | null; p_subtotal: number | null; p_wo_lines: Json | null; p_status: string | null; p_decided_by: string | null; p_version?: number | null; p_invoice?: string | null }; Returns: Json }
      correct_invoice_payment: { Args: { p_payment: string | null; p_amount?: number | null; p_method?: string | null; p_paid_on?: string | null }; Returns: undefined }
      correct_received: { Args: { p_invoice: string | null; p_before: number | null; p_amount: number | null; p_method?: string | null; p_paid_on?: string | null }; Returns: undefined }
      correct_visit_report: { Args: { p_job: string | null; p_change: Json | null; p_day?: string | null }; Returns: boolean | null }
      cost_request_proof: { Args: { p_id: string | null }; Returns: string | null }
      create_delivery: { Args: { p_dest_type: string | null; p_job: string | null; p_customer_id: string | null; p_customer_name: string | null; p_dest_address: string | null; p_source: string | null; p_driver: string | null; p_proof: string | null; p_items: Json | null; p_notes: string | null; p_id?: string | null }; Returns: undefined }
      create_stock_location: { Args: { p_name: string | null; p_kind: string | null; p_job?: string | null }; Returns: string | null }
      crew_members: { Args: { p_job_ids: string[] | null }; Returns: ({ id: string; full_name: string | null; business: string | null; trade: string | null; level: string | null })[] }
      crew_start: { Args: { p_since?: string | null }; Returns: Json }
      crew_time: { Args: { p_employer: string | null; p_from?: string | null; p_until?: string | null }; Returns: Json }
      crew_views: { Args: { p_parts: string[] | null; p_today: string | null }; Returns: Json }
      customer_account_public: { Args: { tok: string | null }; Returns: Json }
      customer_receipts: { Args: { p_customer: string | null }; Returns: Json }
      date_pay_rules: { Args: { p_business: string | null; p_from: string | null }; Returns: undefined }
      decide_cost_request: { Args: { p_id: string | null; p_approve: boolean | null; p_spent_on?: string | null }; Returns: string | null }
      delete_global_sku: { Args: { p_id: string | null }; Returns: undefined }
      delivery_proof: { Args: { p_id: string | null }; Returns: Json }
      demo_seed_expenses: { Args: Record<PropertyKey, never>; Returns: Json }
      draw_progress: { Args: { p_job: string | null; p_invoice: string | null; p_issued_on: string | null; p_customer_name: string | null; p_customer: string | null; p_shown?: number | null }; Returns: Json }
      driver_my_deliveries: { Args: Record<PropertyKey, never>; Returns: Json }
      drop_demo_tenant: { Args: Record<PropertyKey, never>; Returns: undefined }
      due_recurring: { Args: { p_owner: string | null; p_today: string | null }; Returns: (Tables['recurring_invoices']['Row'])[] }
      employer_add_managed_worker: { Args: { p_full_name: string | null; p_pay_rate: number | null; p_pay_type: string | null; p_trade: string | null; p_level: string | null; p_employer: string | null; p_id?: string | null }; Returns: string | null }
      employer_set_worker_details: { Args: { p_worker: string | null; p: Json | null }; Returns: undefined }
      employer_set_worker_lead: { Args: { p_worker: string | null; p_is_lead: boolean | null }; Returns: undefined }
      employer_set_worker_pay: { Args: { p_worker: string | null; p_salary_amount?: number | null; p_salary_basis?: string | null; p_pay_cadence?: string | null; p_from?: string | null; p_pay_rate?: number | null }; Returns: undefined }
      estimate_choose: { Args: { tok: string | null; opt: number | null; p_name?: string | null; p_signature?: string | null; p_version?: string | null }; Returns: boolean | null }
      estimate_public: { Args: { tok: string | null }; Returns: Json }
      estimate_respond: { Args: { tok: string | null; action: string | null; p_name?: string | null; p_signature?: string | null; p_version?: string | null }; Returns: boolean | null }
      estimate_to_work_order: { Args: { p_estimate: string | null; p_option: number | null; p_order: string | null; p_job?: string | null; p_seen?: Json | null }; Returns: undefined }
      expense_vendors: { Args: { p_owner: string | null }; Returns: Json }
      home_share_status: { Args: Record<PropertyKey, never>; Returns: Json }
      homeowner_asks_business: { Args: { p_email: string | null; p_business: string | null; p_service: string | null; p_message: string | null; p_id?: string | null }; Returns: undefined }
      homeowner_chooses: { Args: { p_job: string | null; p_business: string | null }; Returns: string | null }
      homeowner_connection_sums: { Args: { p_client: string | null }; Returns: Json }
      homeowner_connections_acceptance: { Args: { p_client: string | null }; Returns: Json }
      homeowner_hires: { Args: { p_connection: string | null }; Returns: undefined }
      homeowner_link_opened: { Args: { p_code: string | null }; Returns: undefined }
      homeowner_links_home: { Args: { p_email: string | null; p_business: string | null }; Returns: boolean | null }
      homeowner_lost_link: { Args: { p_email: string | null }; Returns: undefined }
      homeowner_names_business: { Args: { p_code: string | null; p_name: string | null; p_email: string | null; p_note?: string | null }; Returns: undefined }
      homeowner_posts_job: { Args: { p: Json | null }; Returns: string | null }
      homeowner_takes_code: { Args: { p_name: string | null; p_email: string | null }; Returns: string | null }
      homeowner_wants_payouts: { Args: { p_code: string | null; p_method: string | null; p_email: string | null }; Returns: undefined }
      homeowner_writes: { Args: { p_connection: string | null; p_body: string | null; p_id?: string | null }; Returns: undefined }
      hours_worked: { Args: { p_employer: string | null; p_since: string | null }; Returns: number | null }
      inventory_valuation: { Args: Record<PropertyKey, never>; Returns: Json }
      invitation_to: { Args: { p_id: string | null }; Returns: Json }
      invite_agency_staff: { Args: { p_email: string | null; p_role: string | null }; Returns: Json }
      invoice_sums: { Args: { p_owner: string | null; p_today: string | null }; Returns: Json }
      invoices_beside: { Args: { p_job: string | null }; Returns: ({ number: string | null; amount: number | null })[] }
      issue_invoice_receipt: { Args: { p_invoice: string | null }; Returns: undefined }
      job_invoices: { Args: { p_jobs: string[] | null }; Returns: ({ job_id: string | null; id: string; number: string | null; amount: number | null; status: string | null })[] }
      job_margins: { Args: Record<PropertyKey, never>; Returns: Json }
      job_materials: { Args: { p_job: string | null }; Returns: Json }
      job_mileage: { Args: { p_job: string | null }; Returns: ({ km: number | null; amount: number | null })[] }
      job_progress: { Args: { tok: string | null }; Returns: Json }
      job_work: { Args: { p_employer: string | null; p_jobs?: string[] | null }; Returns: Json }
      language_of: { Args: { p_address: string | null }; Returns: string | null }
      lead_add_crew: { Args: { p_job: string | null; p_worker: string | null }; Returns: undefined }
      lead_remove_crew: { Args: { p_job: string | null; p_worker: string | null }; Returns: undefined }
      lead_roster: { Args: Record<PropertyKey, never>; Returns: ({ id: string; full_name: string | null; trade: string | null; level: string | null })[] }
      link_invoices: { Args: { p_customer: string | null; p_invoices: string[] | null }; Returns: string[] | null }
      list_accounts: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      list_all_invoices: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      list_all_workers: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      list_clients: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      list_cost_requests: { Args: Record<PropertyKey, never>; Returns: Json }
      list_customers: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      list_deliveries: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      list_doubled: { Args: { p_ids: string[] | null }; Returns: string[] | null }
      list_estimates: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      list_expenses: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      list_filed: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      list_global_skus: { Args: Record<PropertyKey, never>; Returns: Json }
      list_invoices: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      list_items: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      list_marketplace_connections: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      list_marketplace_jobs: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      list_operators: { Args: Record<PropertyKey, never>; Returns: Json }
      list_paid_time: { Args: { p_employer: string | null }; Returns: Json }
      list_platform_accounts: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      list_projects: { Args: { p_employer: string | null }; Returns: Json }
      list_promotable: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      list_receipts: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      list_received: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      list_reviews: { Args: { p_owner: string | null; p_today: string | null; p_asked: Json | null }; Returns: Json }
      list_time_entries: { Args: { p_employer: string | null; p_from?: string | null; p_until?: string | null; p_worker?: string | null }; Returns: Json }
      list_unreviewed_movements: { Args: Record<PropertyKey, never>; Returns: Json }
      list_worker_payments: { Args: { p_employer: string | null }; Returns: Json }
      log_homeowner_link_open: { Args: { p_code: string | null; p_path?: string | null; p_source?: string | null }; Returns: undefined }
      log_referral_click: { Args: { p_code: string | null; p_path?: string | null; p_source?: string | null }; Returns: undefined }
      log_scan: { Args: { p_barcode: string | null; p_matched: boolean | null }; Returns: undefined }
      lone_worker_sweep: { Args: Record<PropertyKey, never>; Returns: ({ business: string | null; email: string | null; phone: string | null; title: string | null; body: string | null })[] }
      lookup_global_sku: { Args: { p_barcode: string | null }; Returns: Json }
      lost_shifts: { Args: { p_ids: string[] | null }; Returns: string[] | null }
      make_invoice: { Args: { p_invoice: Json | null }; Returns: Json }
      mark_delivered: { Args: { p_id: string | null; p_photo?: string | null; p_signature?: string | null; p_note?: string | null }; Returns: undefined }
      mark_delivery_failed: { Args: { p_id: string | null; p_reason?: string | null }; Returns: undefined }
      mark_invoice_paid: { Args: { p_invoice: string | null; p_method: string | null; p_paid_on: string | null; p_shown?: number | null }; Returns: undefined }
      mark_invoice_unpaid: { Args: { p_invoice: string | null }; Returns: string | null }
      mark_mileage_reimbursed: { Args: { p_worker: string | null; p_upto?: string | null; p_amount?: number | null }; Returns: Json }
      mark_not_owed: { Args: { p_invoice: string | null }; Returns: undefined }
      mark_receipts_reimbursed: { Args: { p_worker: string | null; p_amount: number | null }; Returns: Json }
      marketplace_acceptance: { Args: { p_client: string | null }; Returns: Json }
      marketplace_email_jobs_setting: { Args: Record<PropertyKey, never>; Returns: boolean | null }
      marketplace_fee_schedule: { Args: Record<PropertyKey, never>; Returns: Json }
      marketplace_job_viewed: { Args: { p_job: string | null }; Returns: undefined }
      marketplace_open_jobs: { Args: { p_job?: string | null }; Returns: Json }
      marketplace_send: { Args: { p_connection: string | null; p_body: string | null; p_id?: string | null }; Returns: undefined }
      marketplace_set_outcome: { Args: { p_connection: string | null; p_outcome: string | null; p_note: string | null }; Returns: undefined }
      marketplace_show_interest: { Args: { p_job: string | null; p_message: string | null; p_quote_low: number | null; p_quote_high: number | null }; Returns: undefined }
      marketplace_thread: { Args: { p_connection: string | null }; Returns: Json }
      marketplace_withdraw_interest: { Args: { p_job: string | null }; Returns: undefined }
      merge_worker: { Args: { p_from: string | null; p_to: string | null }; Returns: Json }
      mileage_owing: { Args: Record<PropertyKey, never>; Returns: ({ worker: string | null; name: string | null; km: number | null; amount: number | null })[] }
      month_load: { Args: { p_business: string | null; p_from: string | null; p_to: string | null }; Returns: Json }
      move_equipment: { Args: { p_id: string | null; p_was: string | null; p_status: string | null; p_action: string | null; p_worker?: string | null; p_job?: string | null; p_note?: string | null; p_next_service?: string | null; p_held_by?: string | null; p_log?: string | null }; Returns: undefined }
      my_affiliate_agreement_status: { Args: Record<PropertyKey, never>; Returns: Json }
      my_affiliate_clicks: { Args: { p_days?: number | null }; Returns: Json }
      my_affiliate_dashboard: { Args: Record<PropertyKey, never>; Returns: Json }
      my_affiliate_funnel: { Args: Record<PropertyKey, never>; Returns: Json }
      my_affiliate_kyc_reason: { Args: Record<PropertyKey, never>; Returns: string | null }
      my_affiliate_network: { Args: Record<PropertyKey, never>; Returns: ({ network_active_clients: number | null; crew_active_clients: number | null; producing_recruits: number | null })[] }
      my_affiliate_referrals: { Args: Record<PropertyKey, never>; Returns: ({ name: string | null; type: string | null; plan: string | null; status: string | null; is_active: boolean | null; churned_at: string | null; churn_reason: string | null; winback_status: string | null; subject_id: string | null; monthly_commission: number | null })[] }
      my_affiliate_team: { Args: Record<PropertyKey, never>; Returns: ({ code: string | null; level: number | null; joined: string | null; kyc_status: string | null; active: boolean | null; producing: boolean | null; active_clients: number | null; earned_month: number | null; earned_lifetime: number | null })[] }
      my_agency_brand: { Args: Record<PropertyKey, never>; Returns: Json }
      my_agency_clients: { Args: Record<PropertyKey, never>; Returns: ({ client_id: string | null; business_name: string | null; owner_name: string | null; onboarding_status: string | null; client_active: boolean | null; outstanding: number | null; currency: string | null; open_clockins: number | null; open_material: number | null; pending_workorders: number | null; uncat_expenses: number | null; own: boolean | null; overdue: number | null })[] }
      my_agency_role: { Args: Record<PropertyKey, never>; Returns: string | null }
      my_agency_staff: { Args: Record<PropertyKey, never>; Returns: ({ id: string; email: string | null; role: string | null; client_ids: string[] | null; status: string | null })[] }
      my_agent_promotion: { Args: Record<PropertyKey, never>; Returns: Json }
      my_alias: { Args: Record<PropertyKey, never>; Returns: string | null }
      my_business_profile: { Args: Record<PropertyKey, never>; Returns: Json }
      my_client_referrals: { Args: Record<PropertyKey, never>; Returns: Json }
      my_directory_profile: { Args: Record<PropertyKey, never>; Returns: Json }
      my_employer_referral: { Args: Record<PropertyKey, never>; Returns: Json }
      my_employer_settings: { Args: Record<PropertyKey, never>; Returns: Json }
      my_marketplace_connections: { Args: Record<PropertyKey, never>; Returns: Json }
      my_marketplace_readiness: { Args: Record<PropertyKey, never>; Returns: Json }
      my_marketplace_services: { Args: Record<PropertyKey, never>; Returns: ({ service_id: string | null })[] }
      my_owner_accounts: { Args: Record<PropertyKey, never>; Returns: ({ client_id: string | null; business_name: string | null; suspended: boolean | null })[] }
      my_payout_info: { Args: Record<PropertyKey, never>; Returns: Json }
      my_referral_code: { Args: Record<PropertyKey, never>; Returns: string | null }
      my_service_schedules: { Args: Record<PropertyKey, never>; Returns: ({ id: string; employer: string | null; worker: string | null; customer_name: string | null; address: string | null; lat: number | null; lng: number | null; title: string | null; notes: string | null; frequency: string | null; weekday: number | null; day_of_month: number | null; start_date: string | null; active: boolean | null; open_since: string | null })[] }
      my_time_entries: { Args: { p_since?: string | null; p_before?: string | null }; Returns: Json }
      my_trade_services: { Args: { p_trade: string | null }; Returns: Json }
      my_warehouse_sessions: { Args: Record<PropertyKey, never>; Returns: Json }
      my_warehouse_staff: { Args: Record<PropertyKey, never>; Returns: Json }
      my_worker_payments: { Args: Record<PropertyKey, never>; Returns: Json }
      my_worker_tasks: { Args: Record<PropertyKey, never>; Returns: Json }
      next_po_number: { Args: { p_employer: string | null }; Returns: string | null }
      office_time: { Args: Record<PropertyKey, never>; Returns: string | null }
      open_bookings: { Args: { p_owner: string | null }; Returns: (Tables['quote_requests']['Row'])[] }
      open_invitation: { Args: { p_id: string | null }; Returns: Json }
      open_lead_as_job: { Args: { p_source: string | null; p_id: string | null; p: Json | null }; Returns: Json }
      open_work: { Args: { p_business: string | null; p_parts: string[] | null; p_today: string | null }; Returns: Json }
      operators_trail: { Args: Record<PropertyKey, never>; Returns: ({ created_at: string | null; actor_name: string | null; action: string | null; target: string | null })[] }
      order_lines: { Args: { p_po: string | null }; Returns: Json }
      order_purchase: { Args: { p_po: string | null; p_items?: Json | null; p_vendor?: string | null; p_version?: number | null }; Returns: Json }
      own_hours: { Args: { p_job: string | null }; Returns: Json }
      page_read_in: { Args: { tok: string | null; p_language: string | null }; Returns: undefined }
      page_seen: { Args: { p_page: string | null; p_visitor: string | null }; Returns: undefined }
      payroll_warehouse_sessions: { Args: { p_employer: string | null }; Returns: Json }
      pending_estimates: { Args: { p_owner: string | null; p_today: string | null }; Returns: Json }
      people_of: { Args: { p_business: string | null }; Returns: ({ id: string; full_name: string | null; business: string | null; role: string | null; active: boolean | null; reached_by: string | null; on_leave: boolean | null; told_apart_by: string | null })[] }
      pick_scan: { Args: { p_item: string | null; p_delta: number | null }; Returns: Json }
      platform_activity: { Args: { p_client?: string | null; p_module?: string | null }; Returns: Json }
      platform_error_dispatch: { Args: Record<PropertyKey, never>; Returns: Json }
      platform_invoice_sums: { Args: { p_today: string | null }; Returns: Json }
      platform_overview: { Args: Record<PropertyKey, never>; Returns: Json }
      platform_shifts: { Args: { p_from?: string | null; p_to?: string | null }; Returns: Json }
      platform_warehouse_audit: { Args: Record<PropertyKey, never>; Returns: Json }
      quote_intake_public: { Args: { tok: string | null }; Returns: Json }
      read_in: { Args: { p_language: string | null }; Returns: undefined }
      receipt_price_check: { Args: { p_lines: Json | null }; Returns: Json }
      receipts_owing: { Args: Record<PropertyKey, never>; Returns: ({ worker: string | null; name: string | null; receipts: number | null; amount: number | null })[] }
      receive_order_line: { Args: { p_line: string | null; p_location: string | null; p_qty: number | null; p_unit_cost?: number | null; p_id?: string | null; p_seen?: number | null; p_per_unit?: number | null }; Returns: string | null }
      received_sums: { Args: { p_owner: string | null }; Returns: Json }
      record_invoice_payment: { Args: { p_invoice: string | null; p_payment: string | null; p_amount: number | null; p_method: string | null; p_paid_on: string | null; p_before?: number | null }; Returns: undefined }
      referrer_brand: { Args: { p_user: string | null }; Returns: Json }
      refresh_po_status: { Args: { p_po: string | null }; Returns: string | null }
      remove_agency_staff: { Args: { p_staff_id: string | null }; Returns: undefined }
      remove_invoice_payment: { Args: { p_payment: string | null }; Returns: undefined }
      repeat_task: { Args: { p_task: string | null; p_due: string | null }; Returns: string | null }
      replace_po_lines: { Args: { p_po: string | null; p_lines: Json | null }; Returns: undefined }
      request_agent_promotion: { Args: { p_note?: string | null }; Returns: undefined }
      request_receipt_cost: { Args: { p_job: string | null; p_amount: number | null; p_vendor?: string | null; p_note?: string | null; p_receipt?: string | null; p_id?: string | null }; Returns: undefined }
      request_vertical_change: { Args: { p_client: string | null; p_pack: string | null }; Returns: string | null }
      resolve_warehouse_shift: { Args: { p_id: string | null; p_action: string | null; p_person?: string | null; p_note?: string | null; p_end?: string | null }; Returns: undefined }
      review_affiliate_kyc: { Args: { p_affiliate_id: string | null; p_status: string | null; p_notes?: string | null; p_submitted?: string | null }; Returns: undefined }
      review_agency_kyc: { Args: { p_agency_user: string | null; p_status: string | null; p_notes?: string | null; p_submitted?: string | null }; Returns: undefined }
      review_stock_movements: { Args: { p_ids: string[] | null; p_note?: string | null }; Returns: undefined }
      sales_and_expenses: { Args: { p_business: string | null; p_today: string | null }; Returns: Json }
      save_business_credential: { Args: { p_kind: string | null; p_number: string | null; p_photo: string | null; p_note: string | null }; Returns: undefined }
      save_business_setup: { Args: { p: Json | null }; Returns: undefined }
      save_push_subscription: { Args: { p_endpoint: string | null; p_p256dh: string | null; p_auth: string | null; p_ua: string | null }; Returns: undefined }
      schedule_between: { Args: { p_business: string | null; p_from: string | null; p_to: string | null }; Returns: Json }
      search_platform: { Args: { p_text: string | null; p_today: string | null }; Returns: Json }
      seed_demo_tenant: { Args: Record<PropertyKey, never>; Returns: Json }
      service_request_status: { Args: { req: string | null }; Returns: Json }
      set_account_review: { Args: { p_client: string | null; p_status: string | null }; Returns: undefined }
      set_affiliate_brand: { Args: { p_name?: string | null; p_logo?: string | null; p_color?: string | null }; Returns: undefined }
      set_agency_brand: { Args: { p_name?: string | null; p_logo?: string | null; p_color?: string | null }; Returns: Json }
      set_agency_status: { Args: { p_id: string | null; p_status: string | null }; Returns: undefined }
      set_allow_worker_referrals: { Args: { p_allow: boolean | null }; Returns: undefined }
      set_business_areas: { Args: { p_areas: string[] | null }; Returns: undefined }
      set_client_onboarding: { Args: { p_client: string | null; p_status: string | null }; Returns: boolean | null }
      set_delivery_item: { Args: { p_item: string | null; p_picked?: boolean | null; p_packed?: boolean | null }; Returns: boolean | null }
      set_delivery_status: { Args: { p_id: string | null; p_status: string | null }; Returns: undefined }
      set_home_share: { Args: { p_enabled: boolean | null }; Returns: undefined }
      set_line_fulfilment: { Args: { p_line: string | null; p_fulfilment: string | null }; Returns: undefined }
      set_marketplace_cities: { Args: { p_cities: string[] | null }; Returns: undefined }
      set_marketplace_email_jobs: { Args: { p_on: boolean | null }; Returns: undefined }
      set_marketplace_profile: { Args: { p_trades?: string[] | null; p_country?: string | null; p_region?: string | null; p_city?: string | null }; Returns: undefined }
      set_marketplace_services: { Args: { p_service_ids: string[] | null }; Returns: undefined }
      set_my_churn_reason: { Args: { p_reason: string | null }; Returns: undefined }
      set_my_directory_profile: { Args: { p_opt_in?: boolean | null; p_region?: string | null; p_website?: string | null; p_bio?: string | null; p_specialties?: string | null }; Returns: undefined }
      set_my_payout_method: { Args: { p_method: string | null; p_email?: string | null; p_note?: string | null }; Returns: undefined }
      set_pick_count: { Args: { p_item: string | null; p_count: number | null }; Returns: boolean | null }
      set_staff_clients: { Args: { p_staff_id: string | null; p_client_ids: string[] | null }; Returns: undefined }
      set_winback: { Args: { p_subject_type: string | null; p_subject_id: string | null; p_status: string | null; p_note?: string | null }; Returns: undefined }
      settle_left_visits: { Args: { p_business: string | null }; Returns: undefined }
      shared_doc_public: { Args: { tok: string | null }; Returns: Json }
      shared_doc_viewed: { Args: { tok: string | null }; Returns: undefined }
      ship_short: { Args: { p_item: string | null; p_reason: string | null }; Returns: boolean | null }
      staff_can_approve_payroll: { Args: { p_client: string | null }; Returns: boolean | null }
      stock_by_location: { Args: { p_only?: string | null }; Returns: Json }
      stock_move: { Args: { p_material: string | null; p_location: string | null; p_delta: number | null; p_kind: string | null; p_job?: string | null; p_note?: string | null; p_unit_cost?: number | null; p_id?: string | null }; Returns: undefined }
      stock_return: { Args: { p_material: string | null; p_location: string | null; p_job: string | null; p_qty: number | null; p_note?: string | null; p_id?: string | null }; Returns: number | null }
      stock_transfer: { Args: { p_material: string | null; p_from: string | null; p_to: string | null; p_qty: number | null; p_note?: string | null; p_id?: string | null }; Returns: undefined }
      stop_warehouse_pay: { Args: { p_employer: string | null; p_keep: boolean | null }; Returns: undefined }
      submit_affiliate_kyc: { Args: { p_legal_name: string | null; p_dob: string | null; p_country: string | null; p_id1_type: string | null; p_id1_path: string | null; p_id2_type: string | null; p_id2_path: string | null; p_video_path: string | null }; Returns: undefined }
      submit_agency_kyc: { Args: { p_biz: string | null; p_proof: string | null; p_owner_id: string | null; p_owner_photo: string | null }; Returns: undefined }
      submit_quote_request: { Args: { tok: string | null; p: Json | null }; Returns: string | null }
      submit_service_request: { Args: { tok: string | null; p: Json | null }; Returns: string | null }
      suggest_classification: { Args: { p_text: string | null }; Returns: Json }
      unbilled_materials: { Args: { p_employer: string | null }; Returns: Json }
      unbilled_time: { Args: { p_employer: string | null }; Returns: Json }
      upsert_global_sku: { Args: { p_barcode: string | null; p_name: string | null; p_category?: string | null }; Returns: undefined }
      visits_in_view: { Args: { p_business: string | null; p_today: string | null }; Returns: (Tables['service_visits']['Row'])[] }
      visits_to_bill: { Args: { p_business: string | null }; Returns: (Tables['service_visits']['Row'])[] }
      warehouse_crew: { Args: Record<PropertyKey, never>; Returns: Json }
      wh_clock_in: { Args: { p_location: string | null; p_lat?: number | null; p_lng?: number | null }; Returns: undefined }
      wh_clock_out: { Args: { p_lat?: number | null; p_lng?: number | null }; Returns: undefined }
      wh_jobs: { Args: Record<PropertyKey, never>; Returns: Json }
      wh_materials: { Args: Record<PropertyKey, never>; Returns: Json }
      wh_my_locations: { Args: Record<PropertyKey, never>; Returns: Json }
      wh_scan_move: { Args: { p_material: string | null; p_location: string | null; p_delta: number | null; p_kind: string | null; p_job?: string | null; p_note?: string | null; p_id?: string | null; p_at?: string | null }; Returns: undefined }
      withdraw_homeowner_connections: { Args: Record<PropertyKey, never>; Returns: undefined }
      withdraw_marketplace_terms: { Args: Record<PropertyKey, never>; Returns: undefined }
      work_order_queue: { Args: { p_business: string | null }; Returns: (Tables['work_orders']['Row'])[] }
      worker_ack_schedule: { Args: { p_job: string | null; p_day?: string | null; p_start?: string | null }; Returns: undefined }
      worker_add_missed_shift: { Args: { p_clock_in: string | null; p_clock_out: string | null; p_reason: string | null; p_job?: string | null; p_cost?: string | null }; Returns: string | null }
      worker_attest_period: { Args: { p_from: string | null; p_to: string | null; p_sig: string | null; p_zone?: string | null; p_shown?: Json | null }; Returns: number | null }
      worker_confirm_payment: { Args: { p_id: string | null }; Returns: undefined }
      worker_confirm_return: { Args: { p_id: string | null }; Returns: undefined }
      worker_flag_correction: { Args: { p_id: string | null; p_note: string | null }; Returns: undefined }
      worker_invoice_visit: { Args: { p_job: string | null }; Returns: Json }
      worker_job_contact: { Args: { p_job: string | null }; Returns: Json }
      worker_log_mileage: { Args: { p_job: string | null; p_km: number | null; p_from: string | null; p_to: string | null; p_purpose: string | null }; Returns: Tables['mileage_logs']['Row'] }
      worker_name: { Args: { p_id: string | null }; Returns: string | null }
      worker_receive_material: { Args: { p_po: string | null; p_receipt?: string | null; p_at?: string | null }; Returns: undefined }
      worker_visit_report: { Args: { p_job: string | null; p_report: Json | null; p_photo_before?: string | null; p_photo_after?: string | null; p_stage?: string | null; p_at?: string | null; p_day?: string | null }; Returns: Json }
      worker_visit_status: { Args: { p_job: string | null; p_stage: string | null; p_eta_min?: number | null; p_at?: string | null; p_day?: string | null }; Returns: Json }
    }
    Enums: { [name: string]: never }
    CompositeTypes: { [name: string]: never }
  }
}
